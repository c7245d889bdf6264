/** How a file lies in IndexedDB. */
export type StoredFile = { file: File } | { bytes: ArrayBuffer; fileName: string; type: string }

/** Stores a file by `put`. Private windows of Safari take no files, but their bytes. */
export const storeFile = async (file: File, put: (stored: StoredFile) => PromiseLike<unknown>): Promise<void> => {
  try {
    await put({ file })
  } catch (failure) {
    if ((failure as Error).name !== 'UnknownError') throw failure
    await put({ bytes: await file.arrayBuffer(), fileName: file.name, type: file.type })
  }
}

export const readFile = (stored: StoredFile): File =>
  'file' in stored ? stored.file : new File([stored.bytes], stored.fileName, { type: stored.type })
