// The reports on the visits of a period: titles, notes and columns.
import { phoneOf } from '../../masters/rules/party.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { plainNumber } from '../../toolkit/rules/inr.ts'
import type { ReportKind, ReportRows, VisitPlace, VisitRow } from '../operations.ts'
import { wordOf } from './runs.ts'

/** 950 → "950 m", 1,240 → "1.2 km" */
export const distance = (metres: number) => (metres < 1000 ? `${Math.round(metres)} m` : `${plainNumber(Number((metres / 1000).toFixed(1)))} km`)

/** A position that is less exact than this says how exact it is. */
const EXACT_M = 100
export const isRough = ({ acc }: VisitPlace) => (acc ?? 0) > EXACT_M

/** Returns in words how far from the shop a visit began or ended: "At shop · 40 m", "1.2 km away from shop", "Not captured". */
export function placeText(place: VisitPlace | null) {
  if (!place) return 'Not captured'
  const { at_shop, dist_m, lat, lng, acc } = place
  if (at_shop === null || dist_m === null) return `No shop location · ${lat.toFixed(5)}, ${lng.toFixed(5)}`
  return `${at_shop ? `At shop · ${distance(dist_m)}` : `${distance(dist_m)} away from shop`}${isRough(place) ? ` (±${distance(acc!)})` : ''}`
}

/**
 * A column of a report. `place`: it shows a position; `percent`: its figures are percentages; `unsummed`: it has no sum; `mayLack`: not every server has its
 * figures, and without them it is left out.
 */
export type ReportColumn<Row> = Column<Row> & { place?: (row: Row) => VisitPlace | null; percent?: true; unsummed?: true; mayLack?: true }
export interface ReportTable<Row> {
  title: string
  note: string
  columns: ReportColumn<Row>[]
}

const count = <Row>(name: keyof Row & string, head: string): ReportColumn<Row> => ({ name, head, kind: 'count' })
const ownCount = <Row>(name: keyof Row & string, head: string): ReportColumn<Row> => ({ ...count(name, head), mayLack: true })
const rupees = <Row>(name: keyof Row & string, head: string): ReportColumn<Row> => ({ name, head, kind: 'amount' })
const text = <Row>(name: keyof Row & string, head: string, more: Partial<ReportColumn<Row>> = {}): ReportColumn<Row> => ({ name, head, ...more })
const minutes = <Row>(name: keyof Row & string): ReportColumn<Row> => ({ ...count<Row>(name, 'Mins'), unsummed: true })
const place = (name: 'start_loc' | 'end_loc', head: string): ReportColumn<VisitRow> => ({
  name,
  head,
  place: row => row[name],
  value: row => placeText(row[name]),
})

const visitColumns: ReportColumn<VisitRow>[] = [
  text('visit_date', 'Date', { value: ({ visit_date }) => dashedDay(visit_date) }),
  text('cus_name', 'Customer', { rest: true }),
  text<VisitRow>('beat_name', 'Beat'),
  text<VisitRow>('salesman_name', 'Salesman'),
  text('visit_stat', 'Status', { value: ({ visit_stat }) => wordOf('visit', visit_stat)[0] }),
  text<VisitRow>('check_in', 'In'),
  place('start_loc', 'Start Location'),
  text<VisitRow>('check_out', 'Out'),
  place('end_loc', 'End Location'),
  minutes<VisitRow>('minutes'),
  rupees<VisitRow>('order_amt', 'Order Value'),
  rupees<VisitRow>('collected', 'Collected'),
  text('no_order_reason', 'No Order', { rest: true }),
]

export const reportTables: { [Kind in ReportKind]: ReportTable<ReportRows[Kind]> } = {
  beatSales: {
    title: 'Beat-wise Sales',
    note: 'What each beat brought in. Cancelled orders and rejected collections are left out.',
    columns: [
      text<ReportRows['beatSales']>('beat_name', 'Beat', { rest: true }),
      text<ReportRows['beatSales']>('area', 'Area'),
      text<ReportRows['beatSales']>('salesman_name', 'Salesman'),
      ownCount<ReportRows['beatSales']>('runs', 'Runs'),
      ownCount<ReportRows['beatSales']>('customers', 'Customers'),
      count<ReportRows['beatSales']>('visited', 'Visited'),
      count<ReportRows['beatSales']>('orders', 'Orders'),
      rupees<ReportRows['beatSales']>('order_amt', 'Order Value'),
      rupees('collected', 'Collected'),
    ],
  },
  salesman: {
    title: 'Salesman Performance',
    note: 'Coverage: customers who were called on, of all on the beats. Missed: nobody came, and the beat is over.',
    columns: [
      text<ReportRows['salesman']>('salesman_name', 'Salesman', { rest: true }),
      ownCount<ReportRows['salesman']>('runs', 'Runs'),
      ownCount<ReportRows['salesman']>('customers', 'Customers'),
      count<ReportRows['salesman']>('visited', 'Visited'),
      count<ReportRows['salesman']>('not_available', 'Not Avail.'),
      ownCount<ReportRows['salesman']>('missed', 'Missed'),
      { ...ownCount<ReportRows['salesman']>('coverage', 'Coverage %'), percent: true, unsummed: true },
      count<ReportRows['salesman']>('orders', 'Orders'),
      rupees<ReportRows['salesman']>('order_amt', 'Order Value'),
      rupees<ReportRows['salesman']>('collected', 'Collected'),
      { ...minutes<ReportRows['salesman']>('minutes'), mayLack: true },
    ],
  },
  visits: {
    title: 'Customer Visit Report',
    note: 'Every visit, with where the salesman was as it began and ended.',
    columns: visitColumns,
  },
  missed: {
    title: 'Missed Visit Report',
    note: 'Customers on whom nobody called, though their beat was due.',
    columns: [
      text('date', 'Date', { value: ({ date }) => dashedDay(date) }),
      text<ReportRows['missed']>('beat_name', 'Beat'),
      text<ReportRows['missed']>('salesman_name', 'Salesman'),
      text<ReportRows['missed']>('cus_name', 'Customer', { rest: true }),
      text<ReportRows['missed']>('cus_city', 'City'),
      text('cus_phone', 'Phone', { value: phoneOf }),
      rupees('outstanding', 'Outstanding'),
      text('last_visit', 'Last Visit', { value: ({ last_visit }) => dashedDay(last_visit) || 'Never' }),
    ],
  },
  visitSummary: {
    title: 'Visit Summary',
    note: 'Each visit with its orders, payments, requests, notes and photos.',
    columns: visitColumns as ReportColumn<ReportRows['visitSummary']>[],
  },
}
