import type { InvoiceModel } from '../rules/invoices/invoice-model.ts'
import { markup } from '../rules/values/markup.ts'
import styles from './invoice-doc.css?inline'
import { render } from './invoice-doc.ts'

/** The invoice as a page of its own, to preview and print: `documentPreview({ markup, paper: true, onLoad: wire })`. */
export const invoicePage = (model: InvoiceModel) => `<!doctype html><html lang="en"><head>
  <meta charset="utf-8">
  ${markup`<title>${model.number || 'Invoice'}</title>`}
  <style>@page { size: letter; margin: 0.75in } body { margin: 0 } ${styles}</style>
</head><body>${render(model)}</body></html>`
