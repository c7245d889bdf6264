/*
 * Turns rows of cells into a workbook and hands finished files to the browser as downloads.
 */
import { isRtl } from '../../app/texts'

export type Cell = string | number

/** A workbook with one sheet. */
export async function toSpreadsheet(name: string, rows: readonly Cell[][]): Promise<Blob> {
  // Loaded on first use, so the page does not carry the library until somebody exports.
  const { default: write } = await import('write-excel-file/universal')
  // Numbers keep their type, so a sheet can calculate with them. Columns are counted from the
  // first row; without rows there are none.
  return write(
    rows.map((row) => row.map((cell) => ({ value: cell, type: typeof cell === 'number' ? Number : String, wrap: true }))),
    { sheet: name, rightToLeft: isRtl(), columns: (rows[0] ?? []).map(() => ({ width: 16 })) },
  ).toBlob()
}

/** Hands a file to the person as a download. */
export function offerFile(name: string, content: Blob): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  link.click()
  // The click merely starts the download, so the address has to outlive it for a while before its
  // memory is released.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
