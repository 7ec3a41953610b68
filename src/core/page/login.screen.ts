import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'

show(html`<form id="codeForm" class="sheet"><label for="secureCode">Company code</label>
  <input id="secureCode" class="form-control" maxlength="6" autofocus><button class="btn btn-primary">Next</button><p id="message" role="alert"></p></form>`)

the('#codeForm').addEventListener('submit', async event => {
  event.preventDefault()
  const { success } = await ask('validateSecureCode', the<HTMLInputElement>('#secureCode').value.trim().toUpperCase())
  the('#message').textContent = success ? 'Welcome' : 'Invalid Secure Code'
})
