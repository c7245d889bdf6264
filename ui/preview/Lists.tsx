/*
 * Feeds the table 100,000 generated rows. The table reports a change of sorting through onSort,
 * the page keeps it in state and hands back rows in the matching order.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { ChipLabel } from '../kit/components/ChipLabel'
import { type Column, DataTable } from '../kit/components/DataTable'

interface Row {
  id: number
  title: string
  person: string
  amount: number
}

const TITLES = ['اجارهٔ دفتر', 'خرید کاغذ', 'حقوق', 'Hosting', 'پذیرایی', 'تعمیر چاپگر']
/**
 * Values follow from the id alone, so each load shows the same rows. Row 7 gets title 1, person 1
 * and (7 × 7919 % 900) × 10,000 = 5,330,000.
 */
const rows: Row[] = Array.from({ length: 100_000 }, (_, id) => ({
  id,
  title: TITLES[id % TITLES.length]!,
  person: ['سارا محمدی', 'Ali Rezaei', 'مینا کاظمی'][id % 3]!,
  amount: ((id * 7919) % 900) * 10_000,
}))

export default function Lists() {
  const intl = useIntl()
  const [sort, setSort] = useState({ column: 'id', isDescending: false })
  const columns: Column<Row>[] = [
    { id: 'id', title: '#', width: '5rem', isNumber: true, render: ({ id }) => intl.formatNumber(id + 1) },
    { id: 'title', title: 'شرح', width: '2fr', render: ({ title }) => title },
    { id: 'person', title: 'مسئول', render: ({ person }) => <ChipLabel text={person} /> },
    { id: 'amount', title: 'مبلغ', isNumber: true, isSortable: true, render: ({ amount }) => intl.formatNumber(amount) },
  ]
  // Sorts a copy, since sort works in place and would lose the id order of the shared rows.
  const sorted = sort.column === 'amount' ? [...rows].sort((a, b) => (sort.isDescending ? b.amount - a.amount : a.amount - b.amount)) : rows
  return (
    <div className="flex h-[70vh] flex-col rounded-xl border border-dividerBorder">
      <DataTable columns={columns} rows={sorted} keyOf={({ id }) => id} sort={sort} onSort={setSort} onOpen={() => {}} aria-label="List" />
    </div>
  )
}
