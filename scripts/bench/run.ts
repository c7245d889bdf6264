// Measures one part and prints its table.
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Row } from './row'

const [part] = process.argv.slice(2)
const start = performance.now()
const rows: Row[] = []
let titles = ['here', 'beside it']
// Goes to stderr, so that stdout holds nothing but the table.
console.error(`Measuring ${part} …`)
try {
  const module: { rows: () => AsyncIterable<Row> | Promise<Row[]>; titles?: [string, string] } = await import(
    pathToFileURL(path.join(import.meta.dirname, `${part}.bench.ts`)).href
  )
  if (module.titles) titles = module.titles
  // Awaiting a generator gives the generator itself, so this takes both forms of rows(). Rows are
  // kept as they come: if a part breaks after two, those two are still printed.
  for await (const row of await module.rows()) rows.push(row)
} catch (error) {
  console.error(`BROKEN: ${part}:`, error)
  process.exitCode = 1
}

const columns: [string, (row: Row) => string][] = [
  [`${part}, ${((performance.now() - start) / 1000).toFixed(0)} s`, (row) => row.name],
  [titles[0]!, (row) => row.value],
  [titles[1]!, (row) => row.beside ?? ''],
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
console.log()
// Ends the process even if a part has left timers or connections open; an exitCode set above is
// kept.
process.exit()
