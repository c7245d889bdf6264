import { isRtl } from '../../../app/texts'

export type SheetCell = string | number

/** A cell that reaches over several rows or columns. Where it reaches stands null. */
export interface MergedCell {
  value: SheetCell
  rows?: number
  columns?: number
}

function csvCell(cell: SheetCell): string {
  if (typeof cell === 'number') return String(cell)
  // Spreadsheets would run what other people wrote as a formula.
  const text = /^[=+\-@\t\r]/.test(cell) ? `'${cell}` : cell
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** With the mark by which spreadsheets know that the text is UTF-8. */
export const toCsv = (rows: readonly (readonly SheetCell[])[]): string =>
  `\uFEFF${rows.map((row) => row.map(csvCell).join(',')).join('\n')}`

export async function toXlsx(rows: readonly (readonly (SheetCell | MergedCell | null)[])[], sheet: string): Promise<Blob> {
  const { default: write } = await import('write-excel-file/universal')
  const cells = rows.map((row, index) =>
    row.map((cell) => {
      if (cell === null) return null
      const { value, rows: rowSpan = 1, columns: columnSpan = 1 }: MergedCell = typeof cell === 'object' ? cell : { value: cell }
      return {
        value,
        type: typeof value === 'number' ? Number : String,
        wrap: true,
        ...(rowSpan > 1 && { rowSpan, alignVertical: 'top' as const }),
        ...(columnSpan > 1 && { columnSpan }),
        ...(index === 0 && { fontWeight: 'bold' as const }),
      }
    }),
  )
  return write(cells, {
    sheet,
    rightToLeft: isRtl(),
    columns: (rows[0] ?? []).map(() => ({ width: 18 })),
  }).toBlob()
}
