// The work of the scripts beside this file, which mend sources of earlier versions. Run a script in the folder that holds these sources, such as
// `node …/fix_block.mjs`. Run each patch only once.
import { readFileSync, writeFileSync } from 'node:fs'

const pages = ['contra', 'product', 'customer', 'block_assets', 'employeeMas', 'organisation']

const toRows = lists => `if (e.key === 'Escape') {
  if (mode === 'action' && (${lists.map(list => `isActive('${list}')`).join(' || ')})) {
    mode = 'row';
    document.querySelectorAll('.action-active').forEach(row => row.classList.remove('action-active'));
  }
  return;
}`
const onKey = (key, act) => `if (e.key === '${key}') { e.preventDefault(); ${act} return; }`
const focusSoon = id => `setTimeout(() => document.getElementById('${id}')?.focus(), 200);`
const open = tab => `document.querySelector('[href="#${tab}"]')?.click();`
const home = onKey('F12', "location.href = 'home.html';")
const dialog = `if (Swal.isVisible()) {
  if (e.key === 'Enter') { e.preventDefault(); Swal.clickConfirm(); }
  return;
}`
const leave = (key, page) => `case '${key}': e.preventDefault(); location.href = '${page}.html'; break;`
const arrowUp = "if (e.key === 'ArrowUp'"

/** The file, and what is put into it: in place of the text that it `expects`, in place of its four `lines` from that number on, or else at its end. */
export const patches = {
  fix_block: {
    file: 'block_assets.js',
    expects: `if (e.key === 'Escape') {
if (mode === 'action' && isActive('list')) {
  mode = 'row';
  e.preventDefault(); e.stopPropagation(); moveNext(active); return;
}
${arrowUp}`,
    puts: `${toRows(['list'])}
${onKey('F1', `${open('create')} ${focusSoon('block_id')}`)}
${onKey('F2', open('list'))}
${home}
${dialog}
if (isActive('create')) {
  const active = document.activeElement;
  if (active.matches('[href="#create"]')) {
    if (e.key === 'ArrowDown' || e.key === 'Enter') { e.preventDefault(); e.stopPropagation(); document.getElementById('block_id').focus(); }
    return;
  }
  if (!navigationOrder.includes(active.id)) return;
  if (active.tagName === 'SELECT') {
    if (e.key === 'Enter' || (e.key === 'ArrowDown' && !e.altKey)) { e.preventDefault(); e.stopPropagation(); moveNext(active); return; }
    ${arrowUp}`,
    says: 'Fixed',
  },
  fix_block2: {
    file: 'block_assets.js',
    puts: `
document.addEventListener('keydown', e => {
  const go = { ArrowRight: ['create', 'list'], ArrowLeft: ['list', 'create'] }[e.key];
  if (!go || !isActive(go[0])) return;
  if (e.key === 'ArrowRight' ? e.target.matches('input, select, textarea') : mode !== 'row') return;
  e.preventDefault(); e.stopImmediatePropagation();
  document.querySelector(\`[href="#\${go[1]}"]\`)?.click();
  if (go[1] === 'create') ${focusSoon('block_id')}
}, true);
`,
    says: 'Added capture listener',
  },
  fix_customer: {
    file: 'customer.js',
    lines: 2005,
    puts: `${leave('t', 'trail_balance')}
${leave('b', 'combined')}
${leave('l', 'ledger_account')}
}
}
${toRows(['salesCustomerList', 'purchaseCustomerList'])}
${onKey('F1', `${open('createCustomer')} ${focusSoon('cus_name')}`)}
${onKey('F2', `${open('salesCustomerList')} ${focusSoon('salesSearchInput')}`)}
${onKey('F3', `${open('purchaseCustomerList')} ${focusSoon('purchaseSearchInput')}`)}
${home}
${dialog}`,
    says: 'Fixed',
  },
}

/** Returns a pattern that finds a text however it is broken into lines. */
const pattern = text =>
  new RegExp(
    text
      .trim()
      .split(/\s+/)
      .map(word => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
      .join('\\s+'),
  )

/** Returns the mended text; undefined when the four lines to replace aren't there, or were replaced already. */
export function patched(text, { expects, lines, puts }) {
  if (expects) return text.replace(pattern(expects), () => puts)
  if (!lines) return text + puts
  const all = text.split('\n')
  return all.length < lines + 3 || text.includes(puts) ? undefined : all.toSpliced(lines - 1, 4, puts).join('\n')
}

/** The ids of the boxes on a page, in their order. */
export const idsOf = markup => [...markup.matchAll(/<(?:input|select|textarea)\s[^>]*id="([^"]*)"/gi)].map(([, id]) => id)

/** Prints the ids of the boxes on each page, one page a line. */
export function printIds() {
  for (const page of pages) console.log(`${page}.html: ${idsOf(readFileSync(`${page}.html`, 'utf8')).join(', ')}`.trimEnd())
}

/** Mends the file of a patch, and says so. */
export function mend(patch) {
  const text = patched(readFileSync(patch.file, 'utf8'), patch)
  if (text === undefined) return console.log(`Nothing to mend in ${patch.file}`)
  writeFileSync(patch.file, text)
  console.log(patch.says)
}
