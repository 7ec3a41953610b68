// GSTR-2B: what suppliers have reported for the company in a month, and how it agrees with the purchases in the books. It is only read.
import type { GstInputRow } from '../../gst/rules/excel-report.ts'
import { download } from '../../print/page/report-files.ts'
import { quotedCsv } from '../../print/rules/report-document.ts'
import { must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addMonths, type Day, dashedDay, financialYear, startYear, today } from '../../toolkit/rules/calendar.ts'
import { cellAmount, isFigure } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { SavedStatement } from '../operations.ts'
import { type Gstr2bJson, reportedDocuments, type Statement, totalsOf } from '../rules/gstr2b.ts'
import { fileLines, fileName, type ShownRow, type Tab, tabs, wordsOf } from '../rules/gstr2b-tabs.ts'
import { type Gstr2bMatchRow, isBefore, type MatchState, matchBooks, matchStates } from '../rules/match-books.ts'
import { daysOf, periodLabel, periodOf, shownTime, whoDid } from '../rules/portal.ts'
import { filingCompany } from './company.ts'
import { openConnection } from './connection.ts'
import { openLog } from './log.ts'
import { type Answered, busy, portalOf, showError, showGuide } from './portal.ts'
import '../../toolkit/page/report-page.css'
import './gstr2b.css'

/**
 * Without a company from here the rest of the page is not built. The composition text explains why
 * a dealer under that scheme has nothing to match.
 */
const company = await filingCompany({
  needs: 'GSTR-2B',
  composition: {
    title: 'Not applicable to Composition taxpayers',
    text: html`Your organisation is set to <b>Composition</b> in Organisation Master. Composition dealers cannot claim input tax credit, so GSTR-2B matching does not apply.`,
  },
})
if (company) await open(company)

async function open({ gstin, name }: { gstin: string; name: string }) {
  document.body.dataset.kbdNofocus = '' // where the cursor belongs is known once the month is read
  const now = today(new Date())
  // The month before the current one is the default, as the form that the month field uses: on
  // 2025-03-10 this gives 2025-02.
  const lastMonth = addMonths(now, -1).slice(0, 7)
  show(html`<div class="page-head"><h1>GSTR-2B</h1><span class="statement-of" id="resTitle"></span><div class="head-boxes"><label for="retMonth">Month</label><input type="month" class="form-control" id="retMonth" value="${lastMonth}">
    <button type="button" class="btn btn-quiet" id="btnCsv">CSV <span class="key">ALT+E</span></button><button type="button" class="btn btn-quiet" id="btnJson">JSON</button><button type="button" class="btn btn-quiet" id="btnGuide">Guide</button></div></div>
<div class="return-line"><span class="named"><b id="orgName">${name}</b> ·</span><span id="orgGstin">${gstin}</span> · <span id="retRange"></span><span id="sessPill" role="status"></span></div>
<section class="sheet source"><div class="source-line"><button type="button" class="source-step" id="btnConnect" aria-expanded="true" aria-controls="connectBox"><span class="step-mark">1</span>Connect</button>
    <span class="source-step" id="got"><span class="step-mark">2</span></span><button type="button" class="btn btn-primary" id="btnDownload">Download from GST portal <span class="key">ALT+G</span></button><button type="button" class="btn btn-quiet" id="btnOpenSaved" hidden>Open saved copy</button><p id="savedLine" role="status"></p></div>
  <div class="inner" id="connectBox"></div></section>
<div class="statement-sums" id="tiles"></div>
<div class="filters" id="docFilters"><div class="tabs" role="group" aria-label="Documents" id="docTabs"></div><input type="search" class="form-control list-search" id="docSearch" placeholder="Search documents" aria-label="Search supplier, GSTIN or number" autocomplete="off"></div>
<div class="match-line" id="matchLine"><button type="button" class="btn btn-quiet" id="btnMatch"></button><div class="tabs" role="group" aria-label="Status" id="matchChips"></div></div>
<section class="sheet" id="matchIntro">Compares each <b>B2B invoice in GSTR-2B</b> with your <b>purchases and expenses in Nivra</b> (same data as Excel Report → GST Input), by supplier GSTIN + invoice number, then by supplier + amount.<ul>
    <li><b>Matched</b> — same invoice, same amounts (₹1 tolerance).</li><li><b>Amount differs</b> / <b>Invoice no. format differs</b> — check the entry.</li>
    <li><b>Same amount, no. differs</b> — same supplier, amounts and a close date, but Nivra holds no matching number (expenses and auto-numbered purchases). Confirm it's the same bill.</li>
    <li><b>Not in Nivra</b> — supplier reported it but it isn't entered in Nivra.</li><li><b>Not in GSTR-2B</b> — entered in Nivra this month but the supplier hasn't reported it yet (ITC at risk).</li></ul></section>
<section class="report-list" id="documents"></section><section id="gfLog"></section>`)

  const button = (id: string) => the<HTMLButtonElement>(`#${id}`)
  // Binds the company and the return type once, so that the calls below name just the operation
  // and its own values.
  const call = portalOf(gstin, 'GSTR2B')

  /** What is known of a month. An answer belongs to the month that it was asked for, whichever is open by then. */
  interface Visit {
    month: string
    period: string
    label: string
    saved?: SavedStatement | null
    json?: Gstr2bJson
    statement?: Statement
    match?: Gstr2bMatchRow[]
    status?: MatchState
  }
  // Makes a fresh object for each reading of a month, even when the same month is read again. Code
  // that waits for an answer keeps its visit and compares it by identity with the open one, so a
  // late answer cannot land in another month.
  const visitOf = (month: string): Visit => ({ month, period: periodOf(month), label: periodLabel(periodOf(month)) })
  let visit = visitOf(lastMonth)
  /** The open tab. The log is one of them. */
  let tab: Tab | 'log' = 'b2b'
  // Whether the connection box is open. This is a matter of the page alone and says nothing of the
  // login, which is in connection.session.
  let isConnecting = true

  const log = openLog(the('#gfLog'), {
    call,
    gstin,
    // A function rather than a value, because `visit` is replaced when the user picks another
    // month and the log must follow it.
    period: () => visit.period,
    fileStart: 'GSTR2B',
    words: { GSTR2B: 'GSTR-2B downloaded' },
    empty: 'No activity yet for this month.',
  })
  const connection = openConnection(the('#connectBox'), {
    gstin,
    returnType: 'GSTR2B',
    pill: the('#sessPill'),
    // A change of the login affects two things: the look of the download button and the tick at
    // step 1.
    onChange({ active }) {
      leadOn()
      mark('#btnConnect', active)
    },
    onStep: () => void log.refresh(),
  })

  // A finished step shows a tick in place of its number. Step 1 follows the login, step 2 follows
  // whether the open month has a statement.
  function mark(step: '#btnConnect' | '#got', isDone: boolean) {
    the(step).classList.toggle('done', isDone)
    the(`${step} .step-mark`).textContent = isDone ? '✓' : step === '#got' ? '2' : '1'
  }
  /** Highlights the download as soon as the user is logged in. */
  function leadOn() {
    // Once a statement is open the download is no longer the next step, so the button goes back to
    // its quiet look even while the login lasts.
    const isNext = connection.session.active && !visit.statement
    button('btnDownload').classList.toggle('btn-primary', isNext)
    button('btnDownload').classList.toggle('btn-quiet', !isNext)
  }

  // ---- the documents

  let places = new Map<ShownRow, number>()
  const search = the<HTMLInputElement>('#docSearch')
  const list = listTable<ShownRow>({
    into: the('#documents'),
    number: false,
    grows: 25,
    ownCreated: true,
    search,
    words: wordsOf,
    columns: tabs.b2b.columns,
    // The key is the position of the row in the open tab, so `places` must be filled before the
    // list is shown.
    record: row => `document:${places.get(row)}`,
    empty: 'No documents in this section.',
    unfound: 'Nothing matches your search.',
    foot(found): Markup {
      const rows = recordsOf(found)
      const columns = tabs[tab === 'log' ? 'b2b' : tab].columns.filter(({ fileOnly }) => !fileOnly)
      // The label spans the columns before the first figure. If that figure is in the fifth
      // column, findIndex gives 4, the label covers four columns and the first sum stands in the
      // fifth. Later columns without figures keep an empty cell.
      const first = columns.findIndex(isFigure)
      if (rows.length === 0) return html``
      return html`<tr><td colspan="${first}">Total (${grouped(rows.length)})</td>${columns
        .slice(first)
        .map(column => html`<td class="amount">${isFigure(column) && money(rows.reduce((sum, row) => sum + cellAmount(column, row), 0))}</td>`)}</tr>`
    },
  })
  listCursor(list, { leave: () => search.focus(), search })

  // A chosen status narrows the match tab alone; the other tabs read the section of the statement
  // that bears their name. Data that is not there yet gives an empty list.
  const rowsIn = (which: Tab): readonly ShownRow[] =>
    which === 'match' ? (visit.match ?? []).filter(({ status }) => !visit.status || status === visit.status) : (visit.statement?.[which] ?? [])

  function drawRows() {
    const rows = tab === 'log' ? [] : rowsIn(tab)
    // The list is emptied before it gets other columns, so that these are never applied to rows of
    // the former tab. When the columns are the same array, as on a redraw of the same tab, nothing
    // is reset.
    if (tab !== 'log' && list.columns() !== tabs[tab].columns) {
      list.show([])
      list.setColumns(tabs[tab].columns)
    }
    places = new Map(rows.map((row, place) => [row, place]))
    list.show(rows, { anew: true })
  }

  const tabButton = (name: string, label: string, count: number | undefined, isOn: boolean) =>
    html`<button type="button" class="tab ${isOn && 'active'}" data-tab="${name}" aria-pressed="${isOn}">${label}${count !== undefined && html` <b>${grouped(count)}</b>`}</button>`

  /** Draws the page, and shows the parts for which the month has data. */
  function draw() {
    const { statement, match, status, saved } = visit
    const isMatch = tab === 'match' && statement !== undefined
    // Each key is the id of an element, and any truthy value shows it. The button for the saved
    // copy appears only as long as that copy exists but is not open; the log takes the whole place
    // when there is no statement.
    const shown: Record<string, unknown> = {
      tiles: statement,
      docFilters: statement,
      matchLine: isMatch,
      matchIntro: isMatch && !match,
      btnOpenSaved: saved && !statement,
      documents: statement && tab !== 'log' && (!isMatch || match),
      docSearch: statement && tab !== 'log',
      gfLog: !statement || tab === 'log',
    }
    for (const [id, isShown] of Object.entries(shown)) the(`#${id}`).hidden = !isShown
    the('#connectBox').hidden = !isConnecting
    button('btnConnect').ariaExpanded = String(isConnecting)
    mark('#got', statement !== undefined)
    leadOn()
    for (const id of ['btnCsv', 'btnJson']) button(id).disabled = !statement
    // The tabs and chips are hidden without a statement and need no drawing. The list is still
    // drawn, which clears the rows of the month that was open before.
    if (!statement) return drawRows()

    const counts = Object.entries(tabs).map(([name, { label }]) => {
      const count = name === 'match' ? match?.length : statement[name as keyof Statement].length
      return tabButton(name, label, count, name === tab)
    })
    the('#docTabs').innerHTML = html`${counts}${tabButton('log', 'Activity', undefined, tab === 'log')}`.text
    button('btnMatch').textContent = match ? 'Match again' : 'Match with purchases in Nivra'
    button('btnMatch').className = `btn ${match ? 'btn-quiet' : 'btn-primary'}`
    // Called only where a match exists, which is what the `!` relies on. The counts come from the
    // whole match, not from the chosen status, so the other buttons keep their numbers.
    const of = (state: string) => match!.filter(row => row.status === state).length
    the('#matchChips').hidden = !match
    if (match)
      the('#matchChips').innerHTML = html`${tabButton('', 'All', match.length, !status)}${Object.entries(matchStates)
        .filter(([state]) => of(state) > 0)
        .map(([state, text]) => tabButton(state, text, of(state), status === state))}`.text
    drawRows()
  }

  // The sums depend on the statement alone. They are therefore drawn when a statement is opened
  // and not on each change of tab or status.
  function drawTiles(statement: Statement) {
    const { available, blocked, suppliers, b2b, notes, imports, reverse } = totalsOf(statement)
    const count = (many: number) => `${grouped(many)} document(s)`
    // The optional fourth entry becomes the class of the tile. Credit that is not available gets
    // the 'warn' look only when there are documents with it.
    const tiles: [label: string, value: string, line: string, look?: string | false][] = [
      ['ITC available', money(available.tax), `IGST ${money(available.iamt)} · CGST ${money(available.camt)} · SGST ${money(available.samt)}`, 'main'],
      ['ITC not available', money(blocked.tax), blocked.count > 0 ? count(blocked.count) : 'None', blocked.count > 0 && 'warn'],
      ['Suppliers', grouped(suppliers), 'who reported to you'],
      ['B2B invoices', grouped(b2b.count), `Taxable ${money(b2b.txval)}`],
      ['Credit / debit notes', grouped(notes.count), `Net tax ${money(notes.tax)}`],
      ['Imports (BOE)', grouped(imports.count), `IGST ${money(imports.igst)}`],
      ['Reverse charge', grouped(reverse.count), reverse.count > 0 ? `Tax ${money(reverse.tax)} — pay in GSTR-3B` : 'None'],
    ]
    the('#tiles').innerHTML =
      html`${tiles.map(([label, value, line, look]) => html`<div class="${look}"><span>${label}</span><b>${value}</b><small>${line}</small></div>`)}`.text
  }

  // ---- the month

  function sayWhen() {
    const { label, period, month } = visit
    // The 14th of the following month: for 2025-12 the first day moves on to 2026-01-01, the slice
    // keeps "2026-01-", and the result is 2026-01-14.
    const day = `${addMonths(`${month}-01`, 1).slice(0, 8)}14`
    // Days are year-month-day strings, so comparing them as text gives their order. The 14th
    // itself counts as generated. The result changes the wording only; a download for a later
    // month is not blocked here.
    const isMade = today(new Date()) >= day
    the('#retRange').className = isMade ? '' : 'warn'
    the('#retRange').innerHTML = (
      isMade
        ? html`GSTR-2B for ${label} (${period}) — generated by the GST portal on ${dashedDay(day)}.`
        : html`<i class="bi bi-clock"></i> GSTR-2B for ${label} will be generated on ${dashedDay(day)}. Pick an earlier month or come back then.`
    ).text
  }
  // A month not yet read and a month without a copy look the same here, so readMonth calls this at
  // once and again when a copy is found. The name is left out when whoDid gives none.
  function saySaved() {
    const { saved, label } = visit
    const who = saved && whoDid(saved)
    the('#savedLine').innerHTML = (
      saved
        ? html`Saved copy: downloaded on <b>${shownTime(saved.downloaded_at)}</b>${who && html` by <b>${who}</b>`} · ${grouped(saved.doc_count)} document(s)${saved.gendt && ` · generated by the portal on ${saved.gendt}`}.`
        : html`Not downloaded yet for ${label}. Connect (Step 1) and click <b>Download from GST portal</b>.`
    ).text
  }

  // Writes to the open visit, not to one passed in. Callers that have waited for an answer must
  // first check that their visit is still the open one.
  function showStatement(json: Gstr2bJson, source: string) {
    // The raw JSON is kept beside the documents made from it because the JSON export needs it. The
    // match is cleared, as it was made from the earlier statement.
    Object.assign(visit, { json, statement: reportedDocuments(json), match: undefined, status: undefined })
    the('#resTitle').innerHTML = html`— ${visit.label} <span class="badge-soft">${source}</span>${json.gendt && ` · generated ${json.gendt}`}`.text
    drawTiles(visit.statement!)
    // Leaves the log so that the documents can be seen. Another open tab stays, also across
    // months, which lets the user compare the same section.
    if (tab === 'log') tab = 'b2b'
    isConnecting = false
    draw()
  }

  // Runs in two parts. First the page is cleared and drawn for the new month, then the login state
  // and the saved copy are asked for together and filled in as far as they exist.
  async function readMonth() {
    // An emptied month field falls back to the last month, so the period is never made from an
    // empty string.
    const own = visitOf(the<HTMLInputElement>('#retMonth').value || lastMonth)
    visit = own
    isConnecting = true
    the('#resTitle').textContent = ''
    sayWhen()
    saySaved()
    // Takes away the history of the previous month before the wait, so it does not stand under the
    // new one.
    log.show(undefined)
    draw()
    const [session, { success, saved, data }] = await Promise.all([
      connection.refresh(own.period),
      call('gstr2bSaved', { ret_period: own.period, with_data: true }),
    ])
    // The user has picked a month again in the meantime. That later reading fills the page, and
    // this one must not touch it.
    if (visit !== own) return
    // Comes before the check of the saved copy, because the history is worth showing for a month
    // that has none.
    if (session.success) log.show(session.history)
    if (!success || !saved) return
    own.saved = saved
    saySaved()
    if (data) showStatement(data as Gstr2bJson, 'Saved copy')
    else draw()
  }

  // Asks for the copy again instead of relying on what readMonth found, so the date in the saved
  // line and the documents come from the same answer.
  const openSaved = () =>
    busy(button('btnOpenSaved'), 'Opening…', async () => {
      const own = visit
      const reply = await call('gstr2bSaved', { ret_period: own.period, with_data: true })
      if (visit !== own) return
      if (!reply.success) return showError(reply, 'Could not open the saved copy')
      if (!reply.saved || !reply.data) return ui.alert('No saved copy', 'Download it from the GST portal first.', 'info')
      own.saved = reply.saved
      saySaved()
      showStatement(reply.data as Gstr2bJson, 'Saved copy')
    })

  // The box must be drawn open before the focus moves, since a field in a hidden element cannot
  // take it.
  function connect() {
    isConnecting = true
    draw()
    the('#gstUser').focus()
  }
  // Goes through up to three gates: a login, a question if a copy exists, and the download itself.
  // Declining the question opens the saved copy instead.
  async function fetchStatement() {
    if (!connection.session.active) {
      const hint = 'Step 1: enter the GST portal username, click Send OTP, then enter the OTP received on the registered mobile / email.'
      await showError({ message: 'Not connected to the GST portal.', hint }, 'Connect first')
      return connect()
    }
    const own = visit
    if (own.saved) {
      const text = `A saved copy from ${shownTime(own.saved.downloaded_at)} already exists. GSTR-2B normally doesn't change — download again only if you need a fresh copy.`
      if (!(await ui.ask({ title: 'Download again?', text, yes: 'Download again', no: 'Use saved copy' }))) return openSaved()
      // The answer to the question was meant for the month that was open when it was asked.
      if (visit !== own) return
    }
    await busy(button('btnDownload'), 'Downloading…', async () => {
      let reply: Answered<'gstr2bSaved'> = await call('gstr2bDownload', { ret_period: own.period })
      // No answer came, which does not tell whether the download took place. The saved copy
      // decides: if its time differs from the one known before, say 10:05 instead of 10:00, it
      // counts as the result. With no copy known before, any copy found counts. Otherwise the
      // error is shown.
      if (reply.unanswered) {
        const kept = await call('gstr2bSaved', { ret_period: own.period, with_data: true })
        if (kept.saved && kept.saved.downloaded_at !== own.saved?.downloaded_at) reply = kept // only the answer was lost
      }
      if (visit !== own) return
      if (!reply.success) {
        // The login may have ended on another page.
        const session = await connection.refresh(own.period)
        // The month is checked once more because the refresh was another wait. The error is
        // reported either way, as the user did ask for the download.
        if (session.success && visit === own) log.show(session.history)
        return showError(reply, 'GSTR-2B not downloaded')
      }
      void log.refresh()
      // An answer without details of the copy keeps those already known, so the saved line does
      // not fall back to "Not downloaded yet".
      own.saved = reply.saved ?? own.saved
      saySaved()
      showStatement((reply.data ?? {}) as Gstr2bJson, 'Downloaded now')
      ui.toast('GSTR-2B downloaded', 'success', reply.message, 2200)
    })
  }

  // ---- the books

  const matchAll = () =>
    busy(button('btnMatch'), 'Matching…', async () => {
      const own = visit
      const { to: toDate } = daysOf(own.month)
      // The purchases are read from the start of the financial year up to the end of the month.
      // With a year that starts in April, the month 2025-05 is compared with entries from
      // 2025-04-01 to 2025-05-31.
      const { from: until } = financialYear(startYear(toDate)) // an invoice that a supplier reports late was entered before
      // The year before is read only if some invoice is dated before `until`. In the example
      // above, an invoice of 2025-03-28 in the May statement would bring in the year from
      // 2024-04-01. Otherwise the second, larger reading is saved.
      const before = own.statement?.b2b.some(document => isBefore(document, until)) ? financialYear(startYear(toDate) - 1) : undefined
      const failed = (why?: string) => ui.alert('Could not read purchases', why || 'Nivra’s GST Input data could not be read. Please try again.', 'error')
      const read = (from: Day, to: Day) => must('excelReport', { fromDate: from, toDate: to, mode: 'gstInput' })
      let books: object[]
      try {
        // Both years are read at the same time, but Promise.all keeps their order: the current
        // year is first and the earlier one, if any, second. The destructuring below depends on
        // that.
        books = await Promise.all([read(until, toDate), ...(before ? [read(before.from, before.to)] : [])])
      } catch (error) {
        return failed((error as Error).message)
      }
      if (visit !== own || !own.statement) return
      // An answer that is not a list of rows is taken as a failure, and its message is shown if it
      // has one. One failed year stops the comparison, since missing purchases would show up as
      // invoices not entered.
      const unread = books.find(rows => !Array.isArray(rows))
      if (unread) return failed((unread as { message?: string }).message)
      const [inputs, older] = books as [GstInputRow[], GstInputRow[]?]
      // The earlier year goes in apart from the current one, together with the day that divides
      // them. It is undefined when it was not read.
      const match = matchBooks(own.statement.b2b, inputs, own.month, older && { until, inputs: older })
      Object.assign(own, { match, status: undefined })
      // The message names the days that were really compared, so it starts with the earlier year
      // if that was read.
      return tellMatched(match, before?.from ?? until, toDate)
    }).finally(draw)

  // Draws before it shows the message, so the result is already on the page behind it. A status
  // with no rows is still listed here with 0, unlike among the buttons.
  function tellMatched(match: readonly Gstr2bMatchRow[], from: string, to: string) {
    const said = (state: MatchState) => html`${matchStates[state]} <b>${grouped(match.filter(({ status }) => status === state).length)}</b>`
    const line = (states: MatchState[]): Markup => html`${states.map((state, place) => html`${place > 0 && ' · '}${said(state)}`)}`
    draw()
    return ui.alert(
      'Matching done',
      html`${line(['matched', 'fuzzy', 'amount', 'mismatch'])}<br>${line(['only2b', 'onlyBooks'])}<br><small class="muted">Nivra purchases and expenses from ${dashedDay(from)} to ${dashedDay(to)} were compared. Credit notes are not matched here.</small>`,
      'info',
    )
  }

  // ---- files and buttons

  async function saveCsv() {
    // The log is not made of documents, so this export leaves it out.
    if (!visit.statement || tab === 'log') return
    await list.ready()
    // Takes the rows that the list has found, once it is ready. The CSV thus follows the open tab,
    // the search and the chosen status.
    const rows = recordsOf(list.found())
    if (rows.length === 0) return ui.alert('Nothing to export', 'This tab has no rows.', 'info')
    download(quotedCsv(fileLines(tab, rows)), fileName(tab, gstin, visit.period), 'text/csv;charset=utf-8')
  }
  // Saves the whole statement as it was received, whatever tab or search is open. With the period
  // as MMYYYY, the file for 2025-05 ends in _052025.json.
  const saveJson = () => visit.json && download(JSON.stringify(visit.json), `GSTR2B_${gstin}_${visit.period}.json`, 'application/json;charset=utf-8')

  const guide = html`<div class="filing-guide"><ol><li><b>Pick the month.</b> GSTR-2B for a month is ready on the 14th of the next month.</li>
    <li><b>Connect</b> with your GST portal username + OTP (skip if already connected — the same login works for GSTR-1 Filing).</li>
    <li><b>Download.</b> Nivra saves a copy, so next time you can just open it.</li>
    <li><b>Review</b> the tabs: B2B invoices, credit/debit notes, amendments, imports and ISD. <b>ITC available</b> at the top is the credit you can take in GSTR-3B.</li>
    <li><b>Match with purchases</b> to find invoices missing in Nivra, amounts that differ, and purchases your suppliers haven't reported yet.</li></ol>
    <p class="what-to-do">This screen only <b>reads</b> GSTR-2B. Nothing is filed and nothing in Nivra is changed.</p></div>`

  // The keys are the ids of the buttons, and the loop below attaches each act to its button. A new
  // button needs its element in the markup as well as an entry here.
  const acts: Record<string, () => unknown> = {
    btnDownload: fetchStatement,
    btnOpenSaved: openSaved,
    btnMatch: matchAll,
    btnCsv: saveCsv,
    btnJson: saveJson,
    btnGuide: () => showGuide('How GSTR-2B Download works', guide),
    btnConnect() {
      // The button works as a switch. Opening goes through `connect`, which also puts the cursor
      // in the username; closing only hides the box and leaves the login alone.
      if (!isConnecting) return connect()
      isConnecting = false
      draw()
    },
  }
  for (const [id, act] of Object.entries(acts)) button(id).addEventListener('click', () => void act())
  const chosen = (place: string, choose: (name: string) => void) =>
    the(place).addEventListener('click', ({ target }) => {
      // The target can be the count inside a button, hence the search upwards. The empty name of
      // "All" is a valid choice, so only undefined ends the handler.
      const name = (target as Element).closest<HTMLElement>('[data-tab]')?.dataset.tab
      if (name === undefined) return
      choose(name)
      draw()
      // draw has replaced the buttons, so the focus must be set on the new one with the same name.
      the(`${place} [data-tab="${name}"]`).focus()
    })
  chosen('#docTabs', name => void (tab = name as Tab | 'log'))
  // The status is kept in the visit, so it ends with the month. An empty name becomes undefined,
  // which shows all rows.
  chosen('#matchChips', name => void (visit.status = (name || undefined) as MatchState | undefined))
  the('#retMonth').addEventListener('change', () => void readMonth())
  // Alt+G leads to whichever button is useful now: the saved copy if there is one that is not open
  // yet, otherwise the download. The choice is made when the key is pressed, because `seek` is a
  // function.
  addKeys([
    { key: 'Alt+G', label: 'Get GSTR-2B', act: { seek: () => (visit.saved && !visit.statement ? button('btnOpenSaved') : button('btnDownload')) } },
    { key: 'Alt+E', label: 'Export CSV', act: '#btnCsv' },
    { key: 'Alt+F', label: 'Search', act: '#docSearch' },
  ])
  // Waiting here lets the next line know whether a statement was opened or a login is active.
  await readMonth()
  // The cursor is placed only if the user has not put it anywhere during the reading. It goes to
  // the search when documents are shown, to the download when logged in, and otherwise to the
  // username.
  if (document.activeElement === document.body) (visit.statement ? search : connection.session.active ? button('btnDownload') : the('#gstUser')).focus()
}
