import type { ComponentProps } from 'react'
import { takeFiles } from '../../../../app/picked-files'
import { useReadingAround } from './reading'

/**
 * The system's file chooser. Whatever is picked in the program comes through `takeFiles`: here, and where it is dropped or pasted. The form
 * around waits for what `onPick` gives.
 */
export function FileInput({ onPick, ...props }: ComponentProps<'input'> & { onPick: (files: Promise<File[]>) => unknown }) {
  const { take } = useReadingAround()
  return (
    <input
      {...props}
      type="file"
      onChange={({ target }) => {
        take(onPick(takeFiles(target.files ?? [])))
        // The same file can be chosen again.
        target.value = ''
      }}
    />
  )
}
