import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { eway } from '../operations.ts'
import { olderSale } from '../rules/payload.ts'
import { downloadTo } from './download.ts'
import { openPortals } from './portals.ts'

const distances = () => new URL('/Others/GetPinCodeDistance', process.env.NIVRA_EINVOICE ?? 'https://einvoice1.gst.gov.in').href

/** Returns the host's operations for e-way bills and e-invoices. */
export const ewayWork = (host: Host): WorkOf<typeof eway> => {
  const { generate, cancel, register, generateByIrn, saveTransport } = openPortals(host)
  return {
    'generate-purchase-ewaybill': generate('purchase'),
    'generate-stock-transfer-ewaybill': generate('transfer'),
    'generate-dc-ewaybill': generate('challan'),
    'generate-ewaybill': generate('sale'),
    'generate-ewaybill_working_old': generate('sale', olderSale),
    'generate-ewaybill-by-irn': generateByIrn,
    'cancel-purchase-ewaybill': cancel('purchase'),
    'cancel-stock-transfer-ewaybill': cancel('transfer'),
    'cancel-dc-ewaybill': cancel('challan'),
    'cancel-ewaybill': cancel('sale'),
    'generate-irn-whitebooks': register,
    'update-vehicle-details': saveTransport,
    'download-s3-file': downloadTo(host.desktop),
    async 'open-pincode-distance'() {
      await host.windows.visit(distances(), {
        width: 960,
        height: 700,
        least: { width: 600, height: 450 },
        title: 'Pincode Distance — GST Portal',
        unreachable: why => html`<h1>Could not open the GST portal</h1><p>Please check your internet connection and try again.</p><small>${why}</small>`,
      })
      return { success: true }
    },
  }
}
