// The browser's developer tools. The browser opens them in a window of their own with Ctrl+Shift+I, and doesn't close them: the same key again brings them
// forward, or, pressed in the tools, opens further tools for these.
import type { CDPSession } from 'puppeteer-core'

/** Tools that are younger were opened by the press that is being answered. */
const JUST_OPENED_MS = 1000
const isTools = ({ url }: { url: string }) => url.startsWith('devtools:')

/** Makes the second press of Ctrl+Shift+I close the developer tools. Call the returned function when the key is pressed in the main window. */
export async function closableTools(root: CDPSession) {
  let opened = 0
  const findOpen = async () => (await root.send('Target.getTargets')).targetInfos.filter(isTools)
  const close = (tools: { targetId: string }[]) => {
    for (const { targetId } of tools) root.send('Target.closeTarget', { targetId }).catch(() => {}) // closed meanwhile
  }
  root.on('Target.targetCreated', async ({ targetInfo }) => {
    if (!isTools(targetInfo)) return
    opened = Date.now()
    const open = await findOpen().catch(() => []) // Nivra is ending
    if (open.length > 1) close(open)
  })
  await root.send('Target.setDiscoverTargets', { discover: true })
  return async () => {
    const open = await findOpen()
    if (Date.now() - opened > JUST_OPENED_MS) close(open)
  }
}
