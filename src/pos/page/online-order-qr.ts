// The tab with the QR code by which customers order on the company's website: its poster to print or share, and a preview of the website.
import { logo } from '../../frame/rules/logo.ts'
import type { Pane } from '../../organisation/page/panes.ts'
import { guardians } from '../../organisation/rules/lists.ts'
import { offerToPaste } from '../../print/page/share.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { OrderQr } from '../operations.ts'
import { storePosterName } from '../rules/qr-poster.ts'
import { copyLink, download } from './poster-file.ts'
import { renderPoster } from './qr-poster.ts'

const body = () => the('#onlineOrderQrBody')
/**
 * Replaces everything in the tab, including the listeners on the old buttons. Whoever shows
 * buttons therefore connects them afterwards.
 */
const show = (content: Markup) => void (body().innerHTML = content.text)
const waiting = (says: string) => show(html`<p class="muted qr-state"><span class="spinner-border spinner-border-sm"></span> ${says}</p>`)
/**
 * The default text applies only to undefined, which is why open() turns an empty message into
 * undefined.
 */
const showFault = (says = 'Could not load the QR details.') => show(html`<p class="bad qr-state"><i class="bi bi-exclamation-triangle"></i> ${says}</p>`)

/**
 * Set by begin() from the type of the user, and read by showEmpty() to decide between the button
 * and the hint to ask someone else.
 */
let mayGenerate = false

/** Reads or makes the code. While one of the two is under way, neither begins again. */
const alone = once((work: () => Promise<unknown>) => work())

function showEmpty() {
  show(
    html`<div class="qr-state"><p>No online-order QR has been generated for this organisation yet.<br><span class="muted">${
      mayGenerate ? 'Generate it once — you can download, print or share it any time after.' : 'Ask your Admin / Owner to generate it.'
    }</span></p>${mayGenerate && html`<button type="button" class="btn btn-primary" id="generateOrderQr">Generate QR Code</button>`}</div>`,
  )
  // Users who may not generate have no such button, so the listener is added only where it exists.
  body()
    .querySelector('#generateOrderQr')
    ?.addEventListener('click', () => void alone(generate))
}

/**
 * Asks the server to make the code and shows it. On a failure the empty state comes back in place
 * of the waiting text, and the button gets the focus so that the user can try again.
 */
async function generate() {
  waiting('Generating your QR code…')
  const qr = await ask('fetchStorefrontQr', { generate: true })
  // An answer without a token counts as a failure too, even if it says success.
  if (!qr.success || !qr.token) {
    await ui.alert('Could not generate', qr.message || 'Please try again.', 'error')
    showEmpty()
    return the('#generateOrderQr').focus()
  }
  await showQr(qr)
  // The message appears only for a code made just now, not when the server answers with one that
  // was there before.
  if (qr.created) ui.toast('QR code generated', 'success', '', 1600)
}

/**
 * Each id must have a function of the same name in "acts" within showQr(). "link" and "reload" are
 * there as well, but have their buttons elsewhere in the HTML.
 */
const tools = [
  { id: 'download', icon: 'bi-download', text: 'Download' },
  { id: 'image', icon: 'bi-image', text: 'Copy Image' },
  { id: 'share', icon: 'bi-share', text: 'Share' },
  { id: 'open', icon: 'bi-box-arrow-up-right', text: 'Open Link' },
]

/**
 * Draws the poster first and then the whole view around it. The preview and the listeners come
 * after show(), because they need the elements it creates.
 */
async function showQr(qr: OrderQr) {
  waiting('Preparing your QR…')
  // A failed drawing is logged and becomes undefined, so the next line can show the fault instead
  // of a picture without content.
  const poster = await renderPoster(qr).catch(error => void console.error(error))
  if (!poster) return showFault()
  const { url = '', orgName, isGuess } = qr
  show(html`<div class="qr-ready"><div>
    <img src="${poster}" alt="Online order QR">
    <h3>${orgName || 'Your store'} — QR is ready</h3><p class="muted">Print it at the counter, or share it with customers.</p>
    ${isGuess && html`<p class="warn">Does the preview show your website? If not, whoever has set up Nivra enters its address as STOREFRONT_ORDER_URL.</p>`}
    <div class="qr-link"><input class="form-control" id="orderQrLink" aria-label="Address of the online orders" value="${url}" readonly><button type="button" class="btn btn-quiet" data-qr="link" title="Copy link">Copy Link</button></div>
    <div class="qr-tools">${tools.map(({ id, icon, text }) => html`<button type="button" class="btn btn-quiet" data-qr="${id}"><i class="bi ${icon}"></i> ${text}</button>`)}</div>
    <p class="muted">This QR stays the same — anything already printed keeps working.</p></div>
    <div><h3>Live preview — what customers see after scanning <button type="button" class="btn btn-row" data-qr="reload" title="Reload preview"><i class="bi bi-arrow-clockwise"></i></button></h3>
      <div class="tablet"><div class="tablet-screen"></div></div></div></div>`)
  const reload = preview(the('.tablet-screen', body()), url ?? '')
  const acts: Record<string, () => unknown> = {
    link: async () => (await copyLink(url ?? '')) && ui.toast('Link copied', 'success', '', 1600),
    download: () => download(poster, storePosterName(orgName ?? '')),
    image: () => copyImage(poster),
    share: once(() => share(poster, storePosterName(orgName ?? ''))),
    // The server opens the address. The user hears about it only when that fails.
    open: async () => {
      const { success, message } = await ask('openOrderSite', url ?? '')
      if (!success) ui.toast('Could not open the website', 'error', message)
    },
    reload,
  }
  for (const button of body().querySelectorAll<HTMLElement>('[data-qr]')) button.addEventListener('click', () => void acts[button.dataset.qr!]!())
}

async function copyImage(poster: string) {
  try {
    // fetch() also reads a data URL, which makes it a short way from the poster's text to the Blob
    // that the clipboard needs.
    const picture = await (await fetch(poster)).blob()
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
    ui.toast('QR image copied — paste it in WhatsApp / email', 'success', '', 1600)
  } catch {
    ui.toast('Could not copy the image', 'error', '', 1600)
  }
}

async function share(dataUrl: string, fileName: string) {
  // A call that breaks off is logged and gives undefined, while a refusal gives an answer without
  // success. The two lines below tell the user about each in different words.
  const answer = await ui.busy('Preparing QR...', () => ask('shareQrPosterFile', { dataUrl, fileName })).catch(error => void console.error(error))
  if (!answer) return ui.alert('Error', 'Failed to share the QR', 'error')
  if (!answer.success) return ui.alert('Error', 'Could not prepare the QR for sharing.', 'error')
  await offerToPaste(answer, {
    title: 'QR copied!',
    says: 'The QR image is on your clipboard.',
    drag: "Couldn't copy to clipboard, so the file's folder is open — drag the QR image into your chat app.",
  })
}

/** The size of the preview: a tablet that lies on its side. */
const [WIDE, HIGH] = [1024, 768]
/**
 * The splash stays for at least 2 seconds and at most 10, then fades for 350 ms. The last value
 * has to suit the transition of the class "over", or the splash is removed too early or too late.
 */
const [SPLASH_MS, LONGEST_MS, FADE_MS] = [2000, 10_000, 350]
const promises = [
  ['bi-search', 'Browse Products'],
  ['bi-cart3', 'Easy Cart'],
  ['bi-check2-circle', 'Place Orders'],
  ['bi-box-seam', 'Live Stock'],
]
const splash = html`<div class="splash" aria-hidden="true"><img src="${logo}" alt=""><b>Nivra Sales Orders</b><span>Browse. Order. Delivered.</span>
  <ul>${promises.map(([icon, text]) => html`<li><i class="bi ${icon}"></i>${text}</li>`)}</ul><i class="splash-bar"></i><small>Loading...</small></div>`

/** True for an address of the web outside of Nivra: only such a page is shown in the preview. */
const isWebsite = (address: string) => URL.canParse(address) && /^https?:$/.test(new URL(address).protocol) && new URL(address).origin !== location.origin

/** Shows the website, and returns the function that loads it again. */
function preview(screen: HTMLElement, address: string) {
  // The function returned here does nothing, so the reload button can call it without a check.
  if (!isWebsite(address)) {
    screen.innerHTML = html`<p class="qr-state muted">There is no website at this address.</p>`.text
    return () => {}
  }
  // The website is laid out at 1024 by 768 and scaled to the space there is. A frame 512 wide
  // gives a height of 384 and a scale of 0.5.
  const fit = () => {
    const { clientWidth } = screen.parentElement!
    // A tab that isn't shown has no width. The last size is kept then, and the observer calls
    // again when the tab appears.
    if (clientWidth === 0) return
    screen.style.height = `${Math.round((HIGH * clientWidth) / WIDE)}px`
    screen.style.setProperty('--scale', String(clientWidth / WIDE))
  }
  new ResizeObserver(fit).observe(screen.parentElement!)
  fit()
  // The website may scroll the page around it, when its own cursor moves for example: that is undone.
  for (const box of [screen, screen.closest('.sheet')!]) box.addEventListener('scroll', () => box.scrollTo(0, 0))

  // Builds a new iframe with a new splash over it each time, so a reload begins like the first
  // load.
  function load() {
    screen.innerHTML =
      html`<iframe title="Online orders" src="${address}" width="${WIDE}" height="${HIGH}" loading="lazy" referrerpolicy="no-referrer" allow="loopback-network"
      sandbox="allow-scripts allow-same-origin allow-forms"></iframe>${splash}`.text
    // Held in a variable, so that the timers of an earlier load remove their own splash and not
    // the one of a later load.
    const cover = the('.splash', screen)
    const loaded = new Promise(done => the('iframe', screen).addEventListener('load', done, { once: true }))
    const after = (time: number) => new Promise(done => setTimeout(done, time))
    // The splash goes when the page has loaded and 2 seconds have passed, or after 10 seconds in
    // any case. Loaded after 1 second, it goes at 2; after 5 seconds, at 5; a website that never
    // loads uncovers the frame at 10.
    void Promise.race([Promise.all([loaded, after(SPLASH_MS)]), after(LONGEST_MS)]).then(async () => {
      cover.classList.add('over')
      await after(FADE_MS)
      cover.remove()
    })
  }
  load()
  return load
}

/**
 * Only looks for an existing code: generate is false, so opening the tab never makes one. A
 * success without a token means that there is none yet.
 */
async function open() {
  waiting('Loading…')
  const qr = await ask('fetchStorefrontQr', { generate: false })
  if (!qr.success) return showFault(qr.message || undefined)
  if (qr.token) await showQr(qr)
  else showEmpty()
}

/**
 * begin() has to run before the tab is opened, since the empty state depends on the user's type.
 * opened() looks for the finished view or the generate button and reads only if neither is there;
 * a fault shows neither, so opening the tab again repeats the read.
 */
export const onlineOrderQr: Pane = {
  id: 'onlineOrderQr',
  label: 'Online Order QR',
  markup: html`<h2 class="qr-title">Online Order QR</h2><p class="muted">Customers scan this QR to open your sales-order website and place orders.</p><div id="onlineOrderQrBody"></div>`,
  begin: user_type => void (mayGenerate = guardians.includes(user_type)),
  /** Reads the code when the tab is opened, also again after a failure. A code that is shown, or being made, stays. */
  opened: () => void (body().querySelector('.qr-ready, #generateOrderQr') ?? alone(open)),
}
