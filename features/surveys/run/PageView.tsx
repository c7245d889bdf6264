/*
 * Draws a single page of a survey with one button, and a picture and text only where the page has
 * them. The page holds just a message id, from which `PagePicture` gets the file.
 */
import { useMemo } from 'react'
import { MessageText } from '../../../ui/conversation/text/MessageText'
import { useMessagesByRids } from '../../../ui/elements/form/place'
import { Button } from '../../../ui/kit/components/Button'
import { Skeleton } from '../../../ui/kit/components/Skeleton'
import type { SurveyPage } from '../definition'

/** What the survey says before its first question or after its last. */
export function PageView({
  page,
  action,
  disabled,
  onPress,
}: {
  page: SurveyPage
  action: string
  disabled?: boolean
  onPress: () => void
}) {
  return (
    <div className="m-auto flex w-full max-w-xl flex-col items-center gap-6 px-6 py-10 text-center">
      {page.f_id && <PagePicture rid={page.f_id} />}
      {page.desc && <MessageText text={page.desc} className="text-base text-typo-primary leading-7" />}
      <Button variant="contained" size="large" disabled={disabled} onPress={onPress} autoFocus data-testid="survey-page-next">
        {action}
      </Button>
    </div>
  )
}

export function PagePicture({ rid }: { rid: string }) {
  // Keeps the same array while `rid` is the same, so the hook isn't handed a new list on each
  // render.
  const rids = useMemo(() => [rid], [rid])
  const messages = useMessagesByRids(rids)
  const content = messages?.[0]?.content
  // Deleted, or not here: the page does without it.
  if (messages && !content) return null
  // Reached while the messages are still awaited, or when the content has no file address: both
  // show the placeholder.
  if (!content || !('fileUrl' in content) || !content.fileUrl) return <Skeleton className="h-48 w-72 rounded-xl" />
  return <img src={content.fileUrl} alt="" className="max-h-72 max-w-full rounded-xl object-contain" />
}
