// A page with the inbox of earlier versions.
import '../page/inbox.ts'
