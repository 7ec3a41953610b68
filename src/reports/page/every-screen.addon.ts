// Alt+O opens the edit log of the record on the screen.
import { mayOpen } from '../../frame/page/menu.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { keyOfOpenRecord } from '../../toolkit/page/open-record.ts'
import { hasEditLog } from '../rules/audit.ts'

/** True in a window with Nivra's menu: only there can the edit log open. */
const isHere = document.querySelector('#sidebarMenu') !== null
/** The records whose edit log opens only when the address names them: after it, a record that was opened from its list would be gone from the form. */
const namedOnly = /^(advance|investment|other-income):/
/** The form for students opens no edit log: a student's versions are in the Customer Master. */
const isStudentForm = document.body.dataset.screen === 'studentcreate'
const own = () => {
  const record = isStudentForm ? undefined : keyOfOpenRecord()
  if (!record || (namedOnly.test(record) && !new URLSearchParams(location.search).has('edit'))) return
  return hasEditLog(record) && mayOpen('audit_trail') ? record : undefined
}
if (isHere)
  addKeys([
    {
      key: 'Alt+O',
      label: 'Edit Log',
      says: 'Edit Log of this record',
      about: 'Version history of this record',
      group: '',
      icon: 'bi-clock-history',
      when: () => own() !== undefined,
      act: () => go('audit_trail', { rk: own()!, back: `${document.body.dataset.screen}${location.search}` }),
    },
  ])
