import { useCallback, useRef, useState } from 'react'

export interface FileUpload<Result> {
  /** Null takes the stored file away. */
  file: File | null
  /** 0 to 100 while it is on its way. */
  progress?: number
  hasFailed?: boolean
  result?: Result
}

/**
 * The files of one form, by the names of its fields: chosen while it is filled in, sent together when it is saved. A file
 * that has arrived is not sent again when another one fails and the person saves once more.
 */
export function useFileUploads<Result>(send: (file: File, onProgress: (progress: number) => void) => Promise<Result>) {
  const [files, setFiles] = useState<Readonly<Record<string, FileUpload<Result>>>>({})
  const latest = useRef(files)
  latest.current = files
  const change = useCallback((name: string, file: File | null, fields: Partial<FileUpload<Result>>) => {
    // News about a file that was replaced meanwhile are dropped.
    setFiles((before) => (before[name]?.file === file ? { ...before, [name]: { ...before[name]!, ...fields } } : before))
  }, [])
  const choose = useCallback((name: string, file: File | null) => setFiles((before) => ({ ...before, [name]: { file } })), [])

  /** Resolves with the results by name, once all are there; null where a file was taken away. Rejects when one fails. */
  const sendAll = async (): Promise<Record<string, Result | null>> => {
    const results = await Promise.all(
      Object.entries(latest.current).map(async ([name, { file, result }]) => {
        if (!file) return [name, null] as const
        if (result !== undefined) return [name, result] as const
        change(name, file, { progress: 0, hasFailed: false })
        try {
          const done = await send(file, (progress) => change(name, file, { progress }))
          change(name, file, { progress: undefined, result: done })
          return [name, done] as const
        } catch (error) {
          change(name, file, { progress: undefined, hasFailed: true })
          throw error
        }
      }),
    )
    return Object.fromEntries(results)
  }
  return { files, choose, sendAll }
}
