// A page that does nothing but ask the host, for measuring.
import { ask } from '../toolkit/page/ask.ts'
import { publish } from '../toolkit/page/publish.ts'

publish({ ask })
