// Settings open over whatever screen there is.
import { publish } from '../../toolkit/page/publish.ts'
import './settings-panel.css'

const panel = () => import('./settings-panel.ts')
publish({
  openSettingsPanel: async () => (await panel()).open(),
  closeSettingsPanel: async () => (await panel()).close(),
})
