import type { UiContent } from '../../app/messages/content'
import { FormMediaGrid } from '../../ui/elements/form/media'
import { useMessagesByRids } from '../../ui/elements/form/place'
import { PHOTO_ENDINGS } from '../../ui/elements/form/rules'

/** The picture that a message of the exam carries; nothing until it is there. */
export function FilePicture({ rid, alt = '' }: { rid: string | undefined; alt?: string }) {
  const content = useMessagesByRids(rid ? [rid] : [])?.[0]?.content
  const url = content && 'fileUrl' in content ? content.fileUrl : ''
  return url ? <img src={url} alt={alt} className="max-h-72 max-w-full self-center rounded-2xl object-contain" /> : null
}

/** The photo in an answer: handwriting is picked, and marked, by looking at it. Nothing for other files. */
export function AnswerPhoto({ content }: { content: UiContent | null | undefined }) {
  if (!content || !('fileReference' in content) || !content.fileUrl) return null
  const { fileReference, fileName, fileUrl, fileExtension } = content
  if (!PHOTO_ENDINGS.includes((fileExtension ?? '').toUpperCase())) return null
  return <FormMediaGrid items={[{ id: fileReference.fileId, name: fileName, type: 'photo', source: fileUrl }]} />
}
