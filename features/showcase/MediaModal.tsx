import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import { CustomVideoPlayer, streamType } from '../../ui/elements/video/CustomVideoPlayer'
import { useRight } from '../../ui/groups/right'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import type { DialogProps } from '../../ui/main/modals/dialog'
import type { Media } from './rules'
import { showcaseItems } from './showcase'

/** What an item has to show: a text, a stream, a film or a sound. */
export default function MediaModal({ text, stream, media, isOpen, onClose }: DialogProps<'showcaseMedia'>) {
  const type = stream && streamType(stream)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width={text ? 'xs' : 'md'}
      fullScreenBelow={text ? 'never' : 'sm'}
      titleFormattedMessageId="modals.showcaseMedia.modalTitle"
      testId="showcase-media"
    >
      {text && <Words {...text} onGone={onClose} />}
      {stream && (
        <CustomVideoPlayer options={{ sources: [{ src: stream, ...(type && { type }) }], autoplay: true, controls: true, fluid: true }} />
      )}
      {media && <Player media={media} />}
    </ModalFrame>
  )
}

/** As the item has it now: somebody may be looking at a price while it is corrected, or taken back. */
function Words({ gid, rid, onGone }: { gid: number; rid: string; onGone: () => void }) {
  const items = showcaseItems.use({ id: gid })?.admin_row_item
  const text = items?.find((item) => item.rid === rid)?.text
  useRight(!items || Boolean(text), onGone, false)
  return (
    <p className="whitespace-pre-line text-base text-typo-primary leading-8 [overflow-wrap:anywhere]" dir="auto">
      <EmojiText text={text ?? ''} />
    </p>
  )
}

/** A film or sound; in its dialog it begins at once. */
export function Player({ media, isWaiting }: { media: Media; isWaiting?: boolean }) {
  const intl = useIntl()
  const { data: url, isLoading } = useQuery({
    queryKey: ['showcaseMedia', media.fileId, media.accessHash],
    queryFn: async () => (await Api.getFileUrl(media.fileId, media.accessHash)) ?? '',
  })
  if (!url) return <EmptyScreen isBusy={isLoading} text={isLoading ? undefined : intl.formatMessage({ id: 'common.simpleError' })} />
  return media.type === 'audio' ? (
    // biome-ignore lint/a11y/useMediaCaption: what others upload has none
    <audio src={url} controls autoPlay={!isWaiting} className="w-full" data-testid="showcaseMediaPlayer-audio" />
  ) : (
    // biome-ignore lint/a11y/useMediaCaption: what others upload has none
    <video
      src={url}
      poster={media.preview}
      controls
      autoPlay={!isWaiting}
      playsInline
      // Not as small as its preview picture.
      className="max-h-[70vh] w-full rounded-xl bg-black"
      data-testid="showcaseMediaPlayer-video"
    />
  )
}
