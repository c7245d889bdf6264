import { useMessagesByRids } from '../../ui/elements/form/place'

/** The picture that a message of the exam carries; nothing until it is there. */
export function FilePicture({ rid, alt = '' }: { rid: string | undefined; alt?: string }) {
  const content = useMessagesByRids(rid ? [rid] : [])?.[0]?.content
  const url = content && 'fileUrl' in content ? content.fileUrl : ''
  return url ? <img src={url} alt={alt} className="max-h-72 max-w-full self-center rounded-2xl object-contain" /> : null
}
