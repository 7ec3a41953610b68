import { topModal } from './modals.ts'
import { isBusy } from './ui.ts'
import { isUnsaved } from './unsaved.ts'

/** Something is being entered or saved, or waits for an answer. */
export const isInUse = () =>
  isUnsaved() || isBusy() || topModal() !== undefined || document.querySelector('.swal2-container, .offcanvas.show, .tf-dialog') !== null
