/*
 * Turns typed text into a lookup and offers what it finds for picking. The trimmed query drives
 * one effect, which waits, asks the service and puts the outcome into a single state object; the
 * hint and the list are both drawn from that object. Picking an entry passes its unique id to the
 * caller's callback and then closes the dialog.
 */
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsPeerInfo } from '../../../api'
import { capital } from '../../../app/texts'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { PeerAvatar } from '../../../ui/kit/components/PeerAvatar'
import { AddIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { DialogProps } from '../../../ui/main/modals/dialog'

/**
 * Milliseconds that the query has to rest before it is sent: three letters typed in quick
 * succession cause one request, not three.
 */
const WAIT = 1000

type Found = { state: 'idle' | 'searching' | 'failed' | 'done'; peers: readonly JsPeerInfo[] }

/** Finds a person or group by its user name and hands it to whoever asked. */
export default function ShowcaseCategoryItemAddModal({ callback, isOpen, onClose }: DialogProps<'showcaseCategoryItemAdd'>) {
  const intl = useIntl()
  const [name, setName] = useState('')
  const [{ state, peers }, setFound] = useState<Found>({ state: 'idle', peers: [] })
  const query = name.trim().replace(/^@/, '')
  useEffect(() => {
    if (!query) return setFound({ state: 'idle', peers: [] })
    // Belongs to one run of the effect. Clearing the timer can't recall a request that is already
    // on its way, so this flag keeps an old answer from replacing the results of a newer query.
    let isLate = false
    const timer = setTimeout(() => {
      Api.findPeers(`@${query}`).then(
        (results) => !isLate && setFound({ state: 'done', peers: results.map(({ peerInfo }) => peerInfo) }),
        (error) => {
          console.warn('The search failed', error)
          if (!isLate) setFound(({ peers: before }) => ({ state: 'failed', peers: before }))
        },
      )
    }, WAIT)
    // Set before the timer fires, so the wait already counts as searching. Earlier results are
    // carried over, which keeps the list from flickering between two queries.
    setFound(({ peers: before }) => ({ state: 'searching', peers: before }))
    return () => {
      isLate = true
      clearTimeout(timer)
    }
  }, [query])
  const hint = {
    idle: 'modals.showcaseCategoryItemAdd.errors.nothingToShow',
    searching: 'modals.showcaseCategoryItemAdd.searching',
    failed: 'modals.showcaseCategoryItemAdd.errors.noId',
    done: 'modals.showcaseCategoryItemAdd.errors.nothingToShow',
  }[state]
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      height="min(560px, 85vh)"
      titleFormattedMessageId="modals.showcaseCategoryItemAdd.modalTitle"
      testId="showcase-pick-peer"
    >
      <TextField
        labelId="modals.showcaseCategoryItemAdd.username"
        value={name}
        onChange={setName}
        isLatin
        prefix="@"
        autoFocus
        testId="showcase-username"
      />
      {peers.length === 0 && <p className="py-6 text-center text-sm text-typo-secondary">{capital(intl.formatMessage({ id: hint }))}</p>}
      <ul className="flex flex-col" aria-busy={state === 'searching'}>
        {peers.map(({ peer, title, avatar, placeholder }) => (
          <li key={peer.key} className="flex items-center gap-3 py-2">
            <PeerAvatar
              src={avatar}
              name={title}
              placeholder={placeholder ?? 'empty'}
              {...(peer.type === 'group' && { isGroup: true, gid: peer.id })}
            />
            <bdi className="min-w-0 flex-1 truncate text-sm text-typo-primary">
              <EmojiText text={title} />
            </bdi>
            <IconButton
              aria-label={`${intl.formatMessage({ id: 'button.add' })}: ${title}`}
              tooltip={false}
              data-testid="showcase-pick"
              onPress={() => {
                callback(Api.getUniqueIdFromPeer(peer))
                onClose()
              }}
            >
              <AddIcon color="primary" />
            </IconButton>
          </li>
        ))}
      </ul>
    </ModalFrame>
  )
}
