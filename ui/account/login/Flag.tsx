import { useState } from 'react'
import { FlagIcon } from '../../kit/icons'

export function Flag({ src }: { src: string | null }) {
  const [broken, setBroken] = useState<string | null>(null)
  if (!src || src === broken) return <FlagIcon color="disabled" className="w-6" />
  // Rows are used again for other countries. Without this the old flag would stay until the next one is loaded.
  return <img key={src} src={src} alt="" loading="lazy" className="size-6" onError={() => setBroken(src)} />
}
