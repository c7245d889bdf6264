import { Component, type ReactNode, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { closeModal, type ModalKey, ModalStore, openModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { groupPeer, type UiPeer } from '../../../app/peers/peer'
import { peerFromPath } from '../../../app/peers/routes'
import { useStore } from '../../../app/state'
import { PeerTitle } from '../../elements/PeerTitle'
import { type DialogAround, DialogContext, type Written } from '../../kit/components/fields/draft'
import { ElsewhereContext } from '../../kit/components/ModalHeader'
import { closeUnchangedLayers, followAddress, whenHandsRest } from '../../kit/hooks/layers'
import { expectDialog } from '../../kit/page/early-keys'
import { forgetDialog, keepDialog, takeKept } from './kept'
import { dialogUnit } from './registry'

/** As long as the slowest dialog needs to fade out. */
const FADE = 300

/** Shows every dialog that is open, the one opened last on top. Each loads and fails by itself. */
export function ModalHost() {
  useConversationEnd()
  useKeptDialogs()
  useEffect(expectDialogs, [])
  const modals = useStore(ModalStore) as Partial<Record<ModalKey, { isOpen: boolean }>>
  return Object.entries(modals).map(([key, entry]) => <HostedDialog key={key} name={key as ModalKey} entry={entry} />)
}

/** Another conversation closes what was opened over the last one, but for half-written forms: they know where they belong. */
function useConversationEnd() {
  const key = peerFromPath(useLocation().pathname)?.key
  const last = useRef(key)
  useEffect(() => {
    if (key !== last.current) closeUnchangedLayers()
    last.current = key
  }, [key])
  // After every change of the address.
  useEffect(followAddress)
}

/** What was written in dialogs, by what they were opened with: they may be drawn anew, or opened again. */
const left = new WeakMap<object, Written>()

const fieldsOf = ({ isOpen: _, ...fields }: { isOpen: boolean }): object => fields

/** Opens a dialog again with what was written in it, when nobody is disturbed by that, and not over another one that is being filled in. */
function openAgain(name: ModalKey, fields: object, written: Written): void {
  const isFree = () => !ModalStore.getState()[name]?.isOpen
  const open = () => {
    if (!isFree()) return openAgain(name, fields, written)
    openModal(name, fields as never)
    left.set(ModalStore.getState()[name]!, written)
  }
  if (isFree()) return void whenHandsRest(open)
  const end = ModalStore.subscribe(() => {
    if (!isFree()) return
    end()
    setTimeout(openAgain, FADE + 100, name, fields, written)
  })
}

/** What is typed from now on is for the dialog that opens, before anything of it is drawn. */
function expectDialogs() {
  let last = ModalStore.getState() as Partial<Record<ModalKey, { isOpen: boolean }>>
  return ModalStore.subscribe(() => {
    const now: typeof last = ModalStore.getState()
    if (Object.entries(now).some(([name, { isOpen }]) => isOpen && !last[name as ModalKey]?.isOpen)) expectDialog()
    last = now
  })
}

let isTaken = false

/** What the last page left half written is open again. */
function useKeptDialogs() {
  useEffect(() => {
    if (isTaken) return
    isTaken = true
    takeKept().then(
      (dialogs) => {
        for (const { name, fields, written } of dialogs) openAgain(name, fields, written)
      },
      (error) => console.warn('What was left half written can not be opened again', error),
    )
  }, [])
}

/** The conversation that a dialog belongs to, told from what it was opened with. */
function homeOf({ target, peer, gid }: { target?: { peer?: UiPeer }; peer?: UiPeer; gid?: number }): string | undefined {
  return target?.peer?.key ?? peer?.key ?? (gid === undefined ? undefined : groupPeer(gid).key)
}

function dialogOf(name: ModalKey, entry: { isOpen: boolean }, isMounted: { current: boolean }): DialogAround {
  const draft = left.get(entry) ?? { current: undefined }
  left.set(entry, draft)
  const dialog: DialogAround = {
    draft,
    isLive: () => isMounted.current && ModalStore.getState()[name]?.isOpen === true,
    reopen: () => openAgain(name, fieldsOf(entry), draft),
    onWrite() {
      const now = ModalStore.getState()[name]
      if (now?.isOpen) dialog.isKept = keepDialog(name, fieldsOf(now), draft)
    },
  }
  return dialog
}

function HostedDialog({ name, entry }: { name: ModalKey; entry: { isOpen: boolean } }) {
  const { isOpen } = entry
  const here = peerFromPath(useLocation().pathname)?.key
  const [isShown, setShown] = useState(isOpen)
  const isMounted = useRef(true)
  // Ends before the effects of what it holds.
  useLayoutEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  // Where it was opened. One that comes back may find another conversation below it.
  const from = left.has(entry) ? undefined : here
  // A dialog that is opened again begins anew, also while the last one still fades out.
  const opening = useRef({ isOpen, from, count: 0, dialog: dialogOf(name, entry, isMounted) })
  if (opening.current.isOpen !== isOpen)
    opening.current = isOpen
      ? { isOpen, from, count: opening.current.count + 1, dialog: dialogOf(name, entry, isMounted) }
      : { ...opening.current, isOpen }

  // Drawn when its code is there: after a wait of its own React shows nothing new for 300 ms.
  const [isFetched, setFetched] = useState(false)
  useEffect(() => {
    if (!isOpen) return
    void dialogUnit(name)
      ?.fetchAhead()
      .then(() => setFetched(true))
  }, [isOpen, name])

  useEffect(() => {
    if (isOpen) {
      setShown(true)
      if (!dialogUnit(name)) {
        tell('willBeImplementedSoon')
        closeModal(name)
      }
      return
    }
    forgetDialog(name)
    const timer = setTimeout(() => setShown(false), FADE)
    return () => clearTimeout(timer)
  }, [isOpen, name])

  const Unit = isOpen || isShown ? dialogUnit(name) : null
  if (!Unit || !isFetched) return null
  const home = homeOf(entry as Parameters<typeof homeOf>[0])
  const isElsewhere = home !== undefined && here !== undefined && here !== home && here !== opening.current.from
  return (
    <FailedDialog
      key={opening.current.count}
      onError={() => {
        tell('errors.chunkLoadError')
        closeModal(name)
      }}
    >
      <DialogContext value={opening.current.dialog}>
        <ElsewhereContext value={isElsewhere && <PeerTitle peerKey={home} />}>
          <Suspense>
            <Unit {...entry} onClose={() => closeModal(name)} />
          </Suspense>
        </ElsewhereContext>
      </DialogContext>
    </FailedDialog>
  )
}

/** Takes a dialog that cannot be drawn or fetched off the screen; the others stay. */
class FailedDialog extends Component<{ onError: () => void; children: ReactNode }> {
  override state = { hasError: false }
  static getDerivedStateFromError = () => ({ hasError: true })
  override componentDidCatch(error: unknown) {
    console.error('A dialog failed', error)
    this.props.onError()
  }
  override render() {
    return this.state.hasError ? null : this.props.children
  }
}
