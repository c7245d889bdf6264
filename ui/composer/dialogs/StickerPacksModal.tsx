/*
 * Shows the stickers of one pack and offers a single button that adds the pack or removes it,
 * depending on whether its id is among the user's own packs. The query fills the grid and repeats
 * itself while addresses are missing; the button's handler works apart from it and needs only the
 * id and the access hash. Because the own packs come from a hook, the button's words and colour
 * follow when that list changes.
 */
import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { useStickerPacks } from '../../../app/account/live'
import { checkOnline } from '../../../app/failures'
import { ask } from '../../../app/modals'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { useKitTexts } from '../../kit/texts'
import type { DialogProps } from '../../main/modals/dialog'

/** The pack that a sticker came from, to add it to the own ones or to take it out. */
export default function StickerPacksModal({ isOpen, onClose, packId, packAccessHash }: DialogProps<'stickerPacks'>) {
  const intl = useIntl()
  const kit = useKitTexts()
  const isOwn = useStickerPacks().some(({ id }) => id === packId)
  // With `gcTime` at 0 the answer is dropped once the dialog is gone, so each opening asks afresh.
  // The repeats stop when every sticker has a `url` or after ten successful answers: a pack that
  // stays incomplete is asked for once and then nine more times, half a second apart.
  const pack = useQuery({
    queryKey: ['stickerPack', packId],
    queryFn: () => Api.getStickerPack(packId, packAccessHash),
    gcTime: 0,
    // The addresses of new pictures come a moment after the pack.
    refetchInterval: ({ state: { data, dataUpdateCount } }) =>
      dataUpdateCount < 10 && data?.stickers.some(({ url }) => !url) ? 500 : false,
  })
  const change = async () => {
    // The connection is checked first, so nobody offline is asked to confirm a removal. Adding
    // needs no question.
    if (!checkOnline() || (isOwn && !(await ask('modals.stickerPacksModal.remove')))) return
    // `isOwn` is the value from the render in which the button was pressed, so what happens after
    // the wait matches the question that was asked.
    if (isOwn) Api.removeStickerPack(packId, packAccessHash)
    else Api.addStickerPack(packId, packAccessHash)
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="xs"
      titleFormattedMessageId="modals.stickerPacksModal.title"
      testId="sticker-packs-modal"
      foot={
        <Button
          variant="contained"
          color={isOwn ? 'error' : 'primary'}
          onPress={() => void change()}
          data-testid="sticker-pack-change"
          className="min-w-24"
        >
          {intl.formatMessage({ id: isOwn ? 'button.delete' : 'button.add' })}
        </Button>
      }
    >
      {pack.isPending && <EmptyScreen isBusy />}
      {pack.isError && (
        <div role="alert" className="flex flex-col items-center gap-3 py-8">
          <Typography variant="body2" color="textSecondary">
            {kit('failed')}
          </Typography>
          <Button onPress={() => void pack.refetch()}>{kit('retry')}</Button>
        </div>
      )}
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(3.75rem,1fr))] gap-3">
        {pack.data?.stickers.map(({ id, url }) => (
          <li key={id} className="flex aspect-square items-center justify-center">
            {url && (
              <img
                src={url}
                alt={intl.formatMessage({ id: 'contentTypes.sticker' })}
                draggable={false}
                className="size-15 object-contain"
              />
            )}
          </li>
        ))}
      </ul>
    </ModalFrame>
  )
}
