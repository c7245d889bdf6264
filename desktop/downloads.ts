/*
 * Carries out the page's download requests: the bytes go into a hidden part file first, and only a
 * complete file is moved to its final name, recorded among the saved files and reported. Progress,
 * success and failure go back through send under the id that the page chose. Call prepare before
 * the first download, because it deletes every part file in the folder, including those in use.
 */
import { copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import type { ToHost, ToPage } from '../app/host'
import { fetchFile } from './fetch-file'
import { safeName, takeFreePath } from './file-name'
import type { SavedFiles } from './saved-files'
import type { SaveAnswer } from './shells/shell'

type DownloadRequest = ToHost['download url']
export type Send = <Name extends keyof ToPage>(name: Name, args: ToPage[Name]) => void

const PROGRESS_EVERY = 100
/**
 * Has to fit the part names made in start: a dot, the 36 characters of a UUID, then ".part".
 */
const UNFINISHED = /^\.[\da-f-]{36}\.part$/

/** Downloads files for the page into the program's folder. Several may run at once; each is known by its id. */
export class Downloads {
  private readonly running = new Set<{ id: string; controller: AbortController }>()

  constructor(
    private readonly folder: string,
    private readonly saved: SavedFiles,
    private readonly send: Send,
    private readonly askSavePath: (proposed: string, extension: string) => Promise<SaveAnswer>,
  ) {}

  /** Makes the folder and takes away what an earlier run left half done. */
  async prepare(): Promise<void> {
    await mkdir(this.folder, { recursive: true })
    for (const name of await readdir(this.folder)) if (UNFINISHED.test(name)) await rm(path.join(this.folder, name), { force: true })
  }

  async start({ url, id, hasCallback, saveAs, fileName, fileExtension }: DownloadRequest): Promise<void> {
    const extension = fileExtension ?? ''
    const name = safeName(fileName || nameIn(url), extension)
    // A null answer means that the dialog was cancelled: nothing is fetched and the page hears
    // nothing. "unasked" leads to a free name in the folder.
    const answer = saveAs ? await this.askSavePath(path.join(this.folder, name), safeExtension(extension)) : 'unasked'
    if (!answer) return

    const download = { id, controller: new AbortController() }
    this.running.add(download)
    const part = path.join(this.folder, `.${crypto.randomUUID()}.part`)
    let toldAt = 0
    try {
      await mkdir(this.folder, { recursive: true })
      await fetchFile(url, part, {
        signal: download.controller.signal,
        isAllowed: ({ protocol }) => protocol === 'https:' || protocol === 'http:',
        onProgress: (progress) => {
          const now = performance.now()
          if (!hasCallback || (progress < 1 && now - toldAt < PROGRESS_EVERY)) return
          toldAt = now
          this.send('file download progress', { id, progress })
        },
      })
      // takeFreePath already holds the name with an empty file, which the move then replaces, so
      // two downloads finishing together can't get the same name.
      const file = answer === 'unasked' ? await takeFreePath(this.folder, name) : answer.path
      await move(part, file)
      await this.saved.add(file)
      this.send('file download finish', { id, path: file })
    } catch (error) {
      await rm(part, { force: true })
      // Whoever stopped the download knows it already, so no failure is sent.
      if (download.controller.signal.aborted) return
      console.error('A download failed:', error)
      this.send('file download failed', { id })
    } finally {
      this.running.delete(download)
    }
  }

  stop(id: string): void {
    for (const download of this.running) if (download.id === id) download.controller.abort()
  }
}

const safeExtension = (extension: string) => extension.replace(/[^\p{L}\p{N}]/gu, '')

function nameIn(url: string): string {
  if (!URL.canParse(url)) return ''
  const last = new URL(url).pathname.split('/').at(-1)!
  try {
    // Throws on malformed escapes such as "%E0%"; the raw text serves as the name then.
    return decodeURIComponent(last)
  } catch {
    return last
  }
}

/** Over whatever stands there; also to another disk. */
async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    await copyFile(from, to)
    await rm(from)
  }
}
