import { existsSync, readFileSync } from 'node:fs'
import { appendFile, mkdir } from 'node:fs/promises'
import path from 'node:path'

/** The files that the host saved itself, ever. The page may name these and no others. */
export class SavedFiles {
  private readonly paths = new Set<string>()

  /** One path a line, so that saving a file never writes the others anew. */
  constructor(private readonly record: string) {
    if (!existsSync(record)) return
    for (const line of readFileSync(record, 'utf8').split('\n')) {
      try {
        if (line) this.paths.add(JSON.parse(line) as string)
      } catch {
        console.warn('A line of the saved files was cut off and is left out')
      }
    }
  }

  async add(file: string): Promise<void> {
    if (this.paths.has(file)) return
    this.paths.add(file)
    try {
      await mkdir(path.dirname(this.record), { recursive: true })
      await appendFile(this.record, `\n${JSON.stringify(file)}`)
    } catch (error) {
      console.warn('This file will have to be downloaded again after the next start:', error)
    }
  }

  has(file: string): boolean {
    return this.paths.has(file) && existsSync(file)
  }
}
