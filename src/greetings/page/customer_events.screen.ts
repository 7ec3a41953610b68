// Greetings on a page of their own.
import { the } from '../../toolkit/page/dom.ts'
import { greetingsView } from './greetings-view.ts'

greetingsView(the('#page'), { id: Number(new URLSearchParams(location.search).get('id')) || undefined })
