import { useState } from 'react'
import { FlagIcon } from '../../kit/icons'

export function Flag({ src }: { src: string | null }) {
  const [broken, setBroken] = useState<string | null>(null)
  if (!src || src === broken) return <FlagIcon color="disabled" className="w-6" />
  // Rows serve one country after the other; the flag before must not stay until the next is there.
  return <img key={src} src={src} alt="" loading="lazy" className="size-6" onError={() => setBroken(src)} />
}
