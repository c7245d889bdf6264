import type { ComponentProps } from 'react'
import { takeFiles } from '../../../../app/picked-files'

/** The system's file chooser. Whatever is picked in the program comes through `takeFiles`: here, and where it is dropped or pasted. */
export const FileInput = ({ onPick, ...props }: ComponentProps<'input'> & { onPick: (files: Promise<File[]>) => void }) => (
  <input
    {...props}
    type="file"
    onChange={({ target }) => {
      onPick(takeFiles(target.files ?? []))
      // The same file can be chosen again.
      target.value = ''
    }}
  />
)
