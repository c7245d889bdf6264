import { Component, type ReactNode, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { JoiningStore } from '../../../app/frame/join'
import { closeModal, type ModalKey, ModalStore, type Opening } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { peerFromPath } from '../../../app/peers/routes'
import { useStore } from '../../../app/state'
import { PeerTitle } from '../../elements/PeerTitle'
import { Coming } from '../../kit/components/Coming'
import { type DialogAround, DialogContext, type Written } from '../../kit/components/fields/draft'
import { ElsewhereContext } from '../../kit/components/ModalHeader'
import { isMissingPart, reloadIfGivenUp } from '../../kit/given-up'
import { canWait, closeUnchangedLayers, followAddress } from '../../kit/hooks/layers'
import { expectField, showPage, typeAhead } from '../../kit/page/early-keys'
import { isWrittenIn, lastDoneAt, lastPress, lastTouchedAt } from '../../kit/page/hands'
import { enterPage } from '../../kit/page/keyboard'
import { Cards } from './Cards'
import { conversationHere, forgetDialog, homeOf, keepDialog, keepFiles, keepWaiting, leaveDialog, takeKept } from './kept'
import { dialogUnit } from './registry'
import { bringBack, fieldsOf, putAllAside, putAside, typedFor, writtenIn } from './waiting'

/** As long as the slowest dialog needs to fade out. */
const FADE = 300

type Opened = Partial<Record<ModalKey, Opening>>

/** Shows every dialog that is open, the one opened last on top. Each loads and fails by itself. */
export function ModalHost() {
  useConversationEnd()
  useKeptDialogs()
  const modals = useStore(ModalStore) as Opened
  // A dialog that is opened again begins anew, also while the last one still fades out.
  return (
    <>
      {Object.entries(modals).map(([name, entry]) => (
        <HostedDialog key={entry.opening} name={name as ModalKey} entry={entry} />
      ))}
      <Cards />
    </>
  )
}

/** Another conversation closes what was opened over the last one. Half-written forms wait there. */
function useConversationEnd() {
  const { pathname } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: after every change of the address
  useLayoutEffect(showPage, [pathname])
  // biome-ignore lint/correctness/useExhaustiveDependencies: after every change of the address
  useEffect(enterPage, [pathname])
  // Whoever types on after agreeing means the conversation, not what the question was asked from.
  useEffect(() => JoiningStore.subscribe(() => expectField(JoiningStore.getState()!)), [])
  const key = peerFromPath(pathname)?.key
  const last = useRef(key)
  useEffect(() => {
    // The address changes before the page does: what was opened since then is about the new conversation.
    const before = last.current
    last.current = key
    // What is half written would cover the next conversation, as after a press on a notification.
    if (key !== before && !closeUnchangedLayers(location.href) && key && canWait()) putAllAside(before ?? '')
  }, [key])
  // After every change of the address.
  useEffect(followAddress)
}

let isTaken = false

/**
 * What the last page left half written is open again, unless somebody does something else by then: that would get his keys. Nor does it come
 * over another conversation than its own.
 */
async function openKept(): Promise<void> {
  for (const one of await takeKept()) {
    // Fetched before that is asked, or something could be done in between.
    await dialogUnit(one.name)?.fetchAhead()
    const here = conversationHere()
    bringBack(one, lastTouchedAt() === 0 && (!one.at || !here || one.at[0] === here))
  }
}

function useKeptDialogs() {
  useEffect(() => {
    if (isTaken) return
    isTaken = true
    openKept().catch((error) => console.warn('What was left half written can not be opened again', error))
  }, [])
}

const placeNow = () => ({ conversation: conversationHere(), at: performance.now() })

/** Whether somebody has gone elsewhere since then: to another conversation, or into a field. */
function hasLeft({ conversation, at }: ReturnType<typeof placeNow>): boolean {
  if (lastDoneAt() < at) return false
  const { activeElement } = document
  const press = lastPress()?.event
  const isInField =
    isWrittenIn(activeElement) && press !== undefined && press.timeStamp > at && activeElement!.contains(press.target as Node)
  return isInField || conversationHere() !== conversation
}

/** Since when a dialog is closed, by what its person had pressed last. */
type Closed = { current: number | undefined }

function dialogOf(name: ModalKey, entry: Opening, isMounted: { current: boolean }, closed: Closed): DialogAround {
  const written: Written = writtenIn.get(entry.opening) ?? new Map()
  writtenIn.set(entry.opening, written)
  const isStillOpen = () => {
    const now = ModalStore.getState()[name]
    return now?.opening === entry.opening && now.isOpen
  }
  const dialog: DialogAround = {
    written,
    home: homeOf(entry as Parameters<typeof homeOf>[0]),
    isLive: () => isMounted.current && isStillOpen(),
    // Whoever has done nothing since he closed it still looks there. Others believe that all is saved: they hear of it wherever they are.
    reopen() {
      bringBack(keepWaiting({ name, fields: fieldsOf(entry), written }), closed.current === lastTouchedAt())
    },
    onWrite() {
      if (!isStillOpen()) return
      dialog.isKept = keepDialog(name, fieldsOf(entry), written)
      void keepFiles(fieldsOf(entry), written).then((hasNew) => hasNew && dialog.onWrite?.())
    },
  }
  return dialog
}

function HostedDialog({ name, entry }: { name: ModalKey; entry: Opening }) {
  const { isOpen, opening } = entry
  const here = peerFromPath(useLocation().pathname)?.key
  const [isShown, setShown] = useState(isOpen)
  const isMounted = useRef(true)
  const isMissing = useRef(false)
  // Ends before the effects of what it holds.
  useLayoutEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  // Where it was opened. One that comes back may find another conversation below it.
  const [from] = useState(() => (writtenIn.has(opening) ? undefined : here))
  const closed = useRef<number>(undefined)
  const [dialog] = useState(() => dialogOf(name, entry, isMounted, closed))

  // Drawn when its code is there: after a wait of its own React shows nothing new for 300 ms.
  const [isFetched, setFetched] = useState(false)
  useEffect(() => {
    if (!isOpen) return
    const begun = placeNow()
    void dialogUnit(name)
      ?.fetchAhead()
      .then(() => (hasLeft(begun) ? putAside(name) : setFetched(true)))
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
    closed.current = lastTouchedAt()
    if (isMissing.current) leaveDialog(name)
    else forgetDialog(name)
    writtenIn.delete(opening)
    const timer = setTimeout(() => setShown(false), FADE)
    return () => clearTimeout(timer)
  }, [isOpen, name, opening])

  const Unit = isOpen || isShown ? dialogUnit(name) : null
  if (!Unit) return null
  if (!isFetched) return isOpen && <Coming onLeft={(typed) => typedFor.set(opening, (typedFor.get(opening) ?? '') + typed)} />
  // What it waited for may end after it was closed, and opened again for something else.
  const close = () => {
    if (ModalStore.getState()[name]?.opening === opening) closeModal(name)
  }
  const { home } = dialog
  const isElsewhere = home !== undefined && here !== undefined && here !== home && here !== from
  return (
    <FailedDialog
      onError={async (error) => {
        if (await reloadIfGivenUp(error)) return
        isMissing.current = isMissingPart(error)
        tell('errors.chunkLoadError')
        closeModal(name)
      }}
    >
      <DialogContext value={dialog}>
        <ElsewhereContext value={isElsewhere && <PeerTitle peerKey={home} />}>
          <Suspense fallback={<Coming />}>
            <Unit {...entry} onClose={close} />
            <TypedBefore opening={opening} />
          </Suspense>
        </ElsewhereContext>
      </DialogContext>
    </FailedDialog>
  )
}

/** Stands behind a dialog, and gives it what was typed for it before somebody went elsewhere for a moment. */
function TypedBefore({ opening }: { opening: number }) {
  useLayoutEffect(() => {
    typeAhead(typedFor.get(opening) ?? '')
    typedFor.delete(opening)
  }, [opening])
  return null
}

/** Takes a dialog that cannot be drawn or fetched off the screen; the others stay. */
class FailedDialog extends Component<{ onError: (error: unknown) => void; children: ReactNode }> {
  override state = { hasError: false }
  static getDerivedStateFromError = () => ({ hasError: true })
  override componentDidCatch(error: unknown) {
    console.error('A dialog failed', error)
    this.props.onError(error)
  }
  override render() {
    return this.state.hasError ? null : this.props.children
  }
}
