import { readdirSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

export interface Row {
  name: string
  value: string
  /** The same work done by what it is measured against. */
  beside?: string
  note?: string
}

const asked = process.argv.slice(2)
const folder = import.meta.dirname
const rows: Row[] = []
for (const file of readdirSync(folder).sort()) {
  if (!file.endsWith('.bench.ts') || (asked.length > 0 && !asked.some((name) => file.startsWith(name)))) continue
  const module: { rows: () => Promise<Row[]> } = await import(pathToFileURL(path.join(folder, file)).href)
  console.error(`measuring ${file.replace('.bench.ts', '')} …`)
  rows.push(...(await module.rows()))
}

const columns: [string, (row: Row) => string][] = [
  ['what', (row) => row.name],
  ['here', (row) => row.value],
  ['beside it', (row) => row.beside ?? ''],
  ['', (row) => row.note ?? ''],
]
const widths = columns.map(([title, cell]) => Math.max(title.length, ...rows.map((row) => cell(row).length)))
const line = (cells: string[]) =>
  console.log(
    cells
      .map((cell, i) => cell.padEnd(widths[i]!))
      .join('  ')
      .trimEnd(),
  )
line(columns.map(([title]) => title))
for (const row of rows) line(columns.map(([, cell]) => cell(row)))
process.exit(0)
