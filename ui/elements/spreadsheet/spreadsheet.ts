import type { Feature } from 'write-excel-file/universal'
import { isRtl } from '../../../app/texts'

export type SheetCell = string | number

/** A cell that reaches over several rows or columns. Where it reaches stands null. */
export interface MergedCell {
  value: SheetCell
  rows?: number
  columns?: number
}

/** Spreadsheets would take what other people wrote for a formula. */
const FORMULA = /^(?=(?:[^\S\r\n]|")*[=+\-@]|\t)/
/**
 * Those of some countries part cells at ";", and then quotes that stand in the middle of a cell hold nothing together: each line of a text
 * is one of the sheet. There only what calls something or names another file does harm; a list with dashes stays as it was written.
 */
const INNER_FORMULA = /(?<=[;\r\n])(?=(?:[^\S\r\n]|")*[=+\-@][^;\r\n]*?(?:[(|]|!\S|'#))/g

function csvCell(cell: SheetCell): string {
  if (typeof cell === 'number') return String(cell)
  const text = cell.replace(FORMULA, "'").replace(INNER_FORMULA, "'")
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** With the mark by which spreadsheets know that the text is UTF-8. */
export const toCsv = (rows: readonly (readonly SheetCell[])[]): string =>
  `\uFEFF${rows.map((row) => row.map(csvCell).join(',')).join('\n')}`

const PROPERTIES = 'docProps/core.xml'
const RELATION = 'http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties'
const CONTENT = 'application/vnd.openxmlformats-package.core-properties+xml'

/** What file managers and spreadsheets tell about a workbook: its title, and when it was made. */
const properties = (title: string): Feature<Blob> => ({
  files: {
    transform: {
      '[Content_Types].xml': { insert: () => `<Override PartName="/${PROPERTIES}" ContentType="${CONTENT}"/>` },
      '_rels/.rels': { insert: () => `<Relationship Id="rIdProperties" Type="${RELATION}" Target="${PROPERTIES}"/>` },
    },
    write: {
      files: () => ({
        [PROPERTIES]: [
          '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>',
          '<cp:coreProperties xmlns:cp="http://schemas.openxmlformats.org/package/2006/metadata/core-properties"',
          ' xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/"',
          ' xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">',
          `<dc:title>${title}</dc:title>`,
          `<dcterms:created xsi:type="dcterms:W3CDTF">${new Date().toISOString()}</dcterms:created>`,
          '</cp:coreProperties>',
        ].join(''),
      }),
    },
  },
})

/** So many characters fit into a cell. Spreadsheets call a workbook with more of them damaged. */
const LONGEST_CELL = 32_767
const cut = (value: SheetCell): SheetCell =>
  typeof value === 'string' && value.length > LONGEST_CELL ? `${value.slice(0, LONGEST_CELL - 1)}…` : value

/** `title`: plain words, among the workbook's properties. */
export async function toXlsx(rows: readonly (readonly (SheetCell | MergedCell | null)[])[], sheet: string, title: string): Promise<Blob> {
  const { default: write } = await import('write-excel-file/universal')
  const cells = rows.map((row, index) =>
    row.map((cell) => {
      if (cell === null) return null
      const { value, rows: rowSpan = 1, columns: columnSpan = 1 }: MergedCell = typeof cell === 'object' ? cell : { value: cell }
      return {
        value: cut(value),
        type: typeof value === 'number' ? Number : String,
        wrap: true,
        ...(rowSpan > 1 && { rowSpan, alignVertical: 'top' as const }),
        ...(columnSpan > 1 && { columnSpan }),
        ...(index === 0 && { fontWeight: 'bold' as const }),
      }
    }),
  )
  const options = { sheet, rightToLeft: isRtl(), columns: (rows[0] ?? []).map(() => ({ width: 18 })) }
  return write(cells, options, { features: [properties(title)] }).toBlob()
}
