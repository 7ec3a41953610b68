import './stay-on-bill.ts'
