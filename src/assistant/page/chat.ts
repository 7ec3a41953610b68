// Shows the chat over Home. Its messages are kept as long as the page is open. Questions may overtake each other, and each answer shows when it arrives.
import { must } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Said } from '../operations.ts'
import { formatted, suggestions } from '../rules/chat.ts'
import { unreached } from '../rules/prompt.ts'
import './chat.css'

const MOST_SAID = 16
const welcome = "👋 Hi! I'm the Zevra AI Assistant.\nAsk me anything about products, billing, GST, or reports — I'm here to help."
const sizes = { small: { icon: 'bi-arrows-fullscreen', title: 'Maximize' }, large: { icon: 'bi-fullscreen-exit', title: 'Restore' } }
const avatar = html`<i class="bi bi-robot avatar"></i>`

/** Makes the chat with the assistant, still closed. Returns the function that opens or closes the chat. `launcher`: the button to which the cursor returns. */
export function openChat(launcher: HTMLElement) {
  const panel = addElement(html`<section id="nivraChatPanel" role="dialog" aria-label="Zevra, the assistant" data-no-unsaved hidden>
    <div class="chat-head"><i class="bi bi-robot"></i><b>Zevra</b><span>reads your books, changes nothing</span>
      <button type="button" id="nivraChatMinimize" title="Minimize" aria-label="Minimize"><i class="bi bi-dash-lg"></i></button>
      <button type="button" id="nivraChatMaximize"><i class="bi"></i></button>
      <button type="button" id="nivraChatClose" title="Close" aria-label="Close"><i class="bi bi-x-lg"></i></button></div>
    <div id="nivraChatBody" role="log" tabindex="0" aria-label="What was said"></div>
    <div id="nivraChatTyping" hidden>${avatar}<span class="bubble" aria-label="Zevra is looking it up"><i></i><i></i><i></i></span></div>
    <div class="chat-foot"><input type="text" class="form-control" id="nivraChatInput" placeholder="Ask a question…" aria-label="Your question" autocomplete="off">
      <button type="button" class="btn btn-primary" id="nivraChatSend">Send</button></div></section>`)
  const find = <E extends HTMLElement>(selector: string) => the<E>(selector, panel)
  const [body, typing] = [find('#nivraChatBody'), find('#nivraChatTyping')]
  const [input, send] = [find<HTMLInputElement>('#nivraChatInput'), find<HTMLButtonElement>('#nivraChatSend')]
  let history: Said[] = []

  const toEnd = () => body.scrollTo({ top: body.scrollHeight })
  function add(row: Markup) {
    body.insertAdjacentHTML('beforeend', row.text)
    toEnd()
  }
  function say(role: Said['role'], text: string, sources: { label: string }[] = []) {
    const isUser = role === 'user'
    const named =
      sources.length > 0 &&
      html`<div class="sources"><b>Sources</b>${sources.map(({ label }) => html`<span><i class="bi bi-file-earmark-text"></i> ${label}</span>`)}</div>`
    const time = new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
    add(html`<div class="said ${role}">${!isUser && avatar}<div><div class="bubble">${formatted(text)}${named}</div>
      <small>${time}${isUser && html` <i class="bi bi-check2-all"></i>`}</small></div></div>`)
  }

  async function answerTo(message: string) {
    try {
      const { content, sources } = await must('askAI', { message, history })
      history = [...history, { role: 'user' as const, content: message }, { role: 'assistant' as const, content: content ?? '' }].slice(-MOST_SAID)
      return { content: content || "Sorry, I didn't get a response.", sources }
    } catch (error) {
      console.error('askAI', (error as Error).message)
      return { content: unreached, sources: [] }
    }
  }
  async function ask() {
    const message = input.value.trim()
    if (!message) return
    say('user', message)
    input.value = ''
    send.disabled = true
    typing.hidden = false
    toEnd()
    const { content, sources } = await answerTo(message)
    typing.hidden = true
    send.disabled = false
    say('assistant', content, sources)
  }

  function resize(isLarge: boolean) {
    const { icon, title } = sizes[isLarge ? 'large' : 'small']
    panel.classList.toggle('maximized', isLarge)
    const button = find('#nivraChatMaximize')
    button.title = title
    button.ariaLabel = title
    the('i', button).className = `bi ${icon}`
  }
  function toggle(isOpen = panel.hidden) {
    const hadFocus = panel.contains(document.activeElement)
    panel.hidden = !isOpen
    launcher.ariaExpanded = String(isOpen)
    if (!isOpen) {
      resize(false)
      if (hadFocus) launcher.focus()
      return
    }
    launcher.querySelector('#nivraChatPing')?.remove()
    input.focus()
    toEnd()
  }

  for (const id of ['#nivraChatClose', '#nivraChatMinimize']) find(id).addEventListener('click', () => toggle(false))
  find('#nivraChatMaximize').addEventListener('click', () => resize(!panel.classList.contains('maximized')))
  send.addEventListener('click', () => {
    input.focus()
    void ask()
  })
  const isIn = () => !panel.hidden && panel.contains(document.activeElement)
  addKeys([
    { key: 'Enter', layer: 'popup', when: () => document.activeElement === input, act: () => void ask() },
    { key: 'Escape', layer: 'popup', when: isIn, act: () => toggle(false) },
  ])

  resize(false)
  say('assistant', welcome)
  add(
    html`<div class="said assistant" id="nivraChatIdeas">${avatar}<div class="chips">${suggestions.map(text => html`<button type="button">${text}</button>`)}</div></div>`,
  )
  find('#nivraChatIdeas').addEventListener('click', event => {
    const chip = (event.target as Element).closest('button')
    if (!chip) return
    find('#nivraChatIdeas').remove()
    input.value = chip.textContent
    input.focus()
    void ask()
  })
  return () => toggle()
}
