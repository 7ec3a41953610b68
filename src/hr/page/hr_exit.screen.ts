// Shows the employees who leave: how many in each stage, and each with the net settlement.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Exit, exitStages, stageIn } from '../rules/exits.ts'
import { pill } from '../rules/tones.ts'
import { dayText } from '../rules/words.ts'
import { figuresOf } from './cards.ts'
import { exitForm } from './exit-form.ts'
import { personColumn } from './requests.ts'
import { openingList } from './rows.ts'
import { type At, hrScreen } from './screen.ts'

const stageOf = (exit: Exit) => exitStages[stageIn(exit)]!

async function draw({ into, tools, isOver }: At) {
  tools.innerHTML =
    html`<span class="files head-tools"></span><button type="button" class="btn btn-primary" data-kbd="new">New exit / resignation</button>`.text
  const open = async (exit?: Exit) => void ((await exitForm(exit)) && (await screen.reload()))
  the('[data-kbd=new]', tools).addEventListener('click', () => void open())
  const exits = await must('harloExitList')
  if (isOver()) return
  const stages = figuresOf(['0', '1', '2', '3'].map(stage => [exitStages[stage]![0], exits.filter(({ status }) => status === stage).length]))
  into.innerHTML = html`<section class="sheet figures" style="--of: 4">${stages}</section><div id="exits" class="fills"></div>`.text
  openingList<Exit>({
    into: the('#exits', into),
    tools: the('.files', tools),
    title: 'Exits',
    ownCreated: true,
    grows: true,
    record: ({ id }) => `exit:${id}`,
    number: false,
    columns: [
      { ...personColumn, rest: true, second: ({ emp_code, desig_name }) => [emp_code, desig_name].filter(Boolean).join(' · ') },
      { name: 'exit_type', head: 'Type' },
      { name: 'resign_date', head: 'Resigned', kind: 'date', show: ({ resign_date }) => dayText(resign_date) },
      { name: 'notice_days', head: 'Notice', value: ({ notice_days }) => `${notice_days} d` },
      { name: 'lwd', head: 'Last day', kind: 'date', show: ({ lwd }) => html`<b>${dayText(lwd)}</b>` },
      { name: 'clearance', head: 'Clearance', value: ({ clearance }) => `${clearance.filter(({ done }) => done === 1).length}/${clearance.length}` },
      { name: 'net_settlement', head: 'Net settlement', kind: 'amount' },
      { name: 'status', head: 'Stage', value: exit => stageOf(exit)[0], show: exit => pill(stageOf(exit)[0], stageOf(exit)[1]) },
    ],
    open,
    empty: 'No exits',
  }).show(exits)
}

const screen = hrScreen({ tabs: { all: { label: 'Exits', draw } } })
