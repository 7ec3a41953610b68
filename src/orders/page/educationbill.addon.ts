import './bill-papers.ts'
