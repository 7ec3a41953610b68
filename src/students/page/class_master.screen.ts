// The classes of a school.

import type { SchoolClass } from '../../masters/operations.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import { trueOrWhy } from '../../toolkit/page/record-life.ts'
import { recordList } from '../../toolkit/page/record-list.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'

show(html`<div class="page-head"><h1>Classes</h1><input type="search" id="classSearch" class="form-control list-search" placeholder="Search class..." autocomplete="off"><span class="head-tools"></span><button type="button" class="btn btn-primary" id="addClassBtn">Add Class<span class="key">ALT+N</span></button></div>
  <div id="classes"></div>`)

const classes = recordList<SchoolClass, SchoolClass>(the('#classes'), {
  id: 'class',
  word: 'Class',
  title: 'Classes',
  add: the('#addClassBtn'),
  search: the<HTMLInputElement>('#classSearch'),
  numbered: true,
  form: recordForm<SchoolClass>(
    [
      { name: 'id', id: 'class_id', label: '', kind: 'hidden', start: 0, blank: true },
      { name: 'class_name', label: 'Class Name', starred: true, wide: 4 },
      { name: 'descr', label: 'Description', wide: 8 },
    ],
    {
      checks: [
        ({ class_name }) => !class_name.trim() && { title: 'Required', text: 'Please enter class name', field: 'class_name' },
        async ({ id, class_name }) =>
          (await ui.busy('Please wait...', () => ask('checkClassDuplicate', { id: id || '', class_name: class_name.trim() }))) && {
            title: 'Duplicate',
            text: 'Class name already exists',
            field: 'class_name',
          },
      ],
    },
  ) as never,
  columns: [
    { name: 'class_name', head: 'Class' },
    { name: 'descr', head: 'Description', rest: true },
  ],
  empty: 'No classes yet.',
  lasts: 1500,
  read: () => must('getClasses'),
  async save({ id, class_name, descr }, before) {
    const record = { id: before ? id : ('' as const), class_name: class_name.trim(), descr: descr.trim() }
    return (await trueOrWhy(must(before ? 'updateClass' : 'addClass', record))) || 'The class could not be saved.'
  },
  keeps: async ({ id }) => ((await must('checkClassInUse', id)).in_use ? 'Class already mapped to student(s)' : undefined),
  remove: async ({ id }) => (await trueOrWhy(must('deleteClass', id))) || 'The class could not be deleted.',
})
addKeys([{ key: 'Alt+N', label: 'Add class', when: () => !topModal(), act: '#addClassBtn' }])
the('#addClassBtn').focus()
await classes.reload()
