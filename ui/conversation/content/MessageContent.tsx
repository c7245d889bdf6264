/*
 * Chooses how the content of a message is drawn. The full form looks up a view by kind and gives
 * it the content with its message. The short form is a summary of at most two lines with a small
 * preview, and missing content goes there too, having no kind to look up. The component is
 * memoised, so content or a message that is changed in place, without a new object, isn't drawn
 * again on its account.
 */
import { type ComponentType, memo, type ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { isRtlText } from '../../../api/direction'
import type { UiContent, UiContentKind } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { EmojiText, WrittenLine } from '../../kit/text/EmojiText'
import { useChat } from '../chat-context'
import { FileTransferControl } from '../media/File'
import { AnimationMessageView, PhotoMessageView } from '../media/Picture'
import { VideoMessage } from '../media/Video'
import { VoicePlayer } from '../media/Voice'
import { MessageText } from '../text/MessageText'
import { GroupActivityMessageView } from './cards/Activity'
import { JsonMessageView } from './cards/JsonMessageView'
import {
  ContactMessageView,
  LocationMessageView,
  LongPostMessageView,
  NotSupportedContent,
  StickerMessageView,
  UserCardMessageView,
} from './cards/people-and-places'
import { summarize } from './summary'

/**
 * Narrows the union to the member of one kind, so that each view receives exactly its own sort of
 * content.
 */
type View<Kind extends UiContentKind> = ComponentType<{ content: Extract<UiContent, { content: Kind }>; message?: UiMessage }>

/** What draws each kind of content. Texts are drawn by the row itself, which puts the time into their last line. */
const VIEWS: { [Kind in UiContentKind]: View<Kind> } = {
  text: ({ content }) => <MessageText text={content.text} />,
  service: ({ content }) => <EmojiText text={content.text} />,
  servicegroupact: GroupActivityMessageView,
  photo: PhotoMessageView,
  animation: AnimationMessageView,
  video: VideoMessage,
  voice: VoicePlayer,
  document: FileTransferControl,
  sticker: StickerMessageView,
  contact: ContactMessageView,
  user: UserCardMessageView,
  location: LocationMessageView,
  longpost: LongPostMessageView,
  json: JsonMessageView,
  unsupported: NotSupportedContent,
}

/** What a message holds; with `isSource` its short form, for quotes and the composer's box. */
export const MessageContent = memo(function MessageContent({
  content,
  message,
  isSource,
}: {
  content: UiContent | null
  message?: UiMessage
  isSource?: boolean
}) {
  if (isSource || !content) return <SourceContent content={content} />
  // The table has a view for every kind the types know, so the fallback is for a kind that turns
  // up only at run time. The cast is needed because TypeScript can't tie the view it finds to the
  // kind of this content.
  const Drawing = (VIEWS[content.content] ?? NotSupportedContent) as ComponentType<{ content: UiContent; message?: UiMessage }>
  // What could not be sent isn't on its way any more.
  const shown = message?.state === 'error' && 'isUploading' in content ? { ...content, isUploading: false as const } : content
  // Without a message the prop is left out altogether, not passed as undefined.
  return <Drawing content={shown} {...(message && { message })} />
})

function SourceContent({ content }: { content: UiContent | null }): ReactNode {
  const intl = useIntl()
  // Decides what missing content means: in a discussion it is called a deleted message, elsewhere
  // `summarize` gets the null and finds the words.
  const isThread = Boolean(useChat().target()?.parentId)
  const text = content || !isThread ? summarize(content, (id) => intl.formatMessage({ id })) : intl.formatMessage({ id: 'deletedMessage' })
  // Only some kinds have a preview, hence the check with `in` before it is read.
  const preview = content && 'preview' in content ? content.preview : null
  return (
    <span className="flex min-w-0 items-center gap-2">
      {preview && <img src={preview} alt="" draggable={false} className="size-8 shrink-0 rounded-sm object-cover" />}
      <bdi
        dir={isRtlText(text) ? 'rtl' : 'ltr'}
        className="line-clamp-2 min-w-0 flex-1 text-[0.8125rem] leading-[1.125rem] [--emoji-height:1rem] [--emoji-width:1rem] [overflow-wrap:anywhere]"
      >
        <WrittenLine text={text} />
      </bdi>
    </span>
  )
}
