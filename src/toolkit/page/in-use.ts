import { topModal } from './modals.ts'
import { isBusy } from './ui.ts'
import { isUnsaved } from './unsaved.ts'

/** True while something is being entered or saved, or a message or pop-up is open. */
export const isInUse = () =>
  isUnsaved() || isBusy() || topModal() !== undefined || document.querySelector('.swal2-container, .offcanvas.show, .tf-dialog') !== null
