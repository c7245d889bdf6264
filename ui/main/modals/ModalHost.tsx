import { Component, type ComponentProps, type ReactNode, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { closeModal, type ModalKey, ModalStore, openModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { peerFromPath } from '../../../app/peers/routes'
import { useStore } from '../../../app/state'
import { DialogContext } from '../../kit/components/fields/draft'
import { closeUnchangedLayers, followAddress, whenListsAreClosed } from '../../kit/hooks/layers'
import { expectDialog } from '../../kit/page/early-keys'
import { dialogUnit } from './registry'

/** As long as the slowest dialog needs to fade out. */
const FADE = 300

/** Shows every dialog that is open, the one opened last on top. Each loads and fails by itself. */
export function ModalHost() {
  useConversationEnd()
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

type Dialog = NonNullable<ComponentProps<typeof DialogContext>['value']>

/** What was typed in dialogs that are to be opened again, by what they are opened with. */
const left = new WeakMap<object, Dialog['draft']>()

function dialogOf(name: ModalKey, entry: object): Dialog {
  const draft = left.get(entry) ?? { current: undefined }
  const reopen = () => {
    const isFree = () => !ModalStore.getState()[name]?.isOpen
    const open = () => {
      const { isOpen: _, ...fields } = entry as { isOpen?: boolean }
      openModal(name, fields as never)
      left.set(ModalStore.getState()[name]!, draft)
    }
    // Not over another one that is being filled in.
    if (isFree()) return void whenListsAreClosed(open)
    const end = ModalStore.subscribe(() => {
      if (!isFree()) return
      end()
      setTimeout(reopen, FADE + 100)
    })
  }
  return { draft, reopen }
}

function HostedDialog({ name, entry }: { name: ModalKey; entry: { isOpen: boolean } }) {
  const { isOpen } = entry
  const [isShown, setShown] = useState(isOpen)
  // A dialog that is opened again begins anew, also while the last one still fades out.
  const opening = useRef({ isOpen, count: 0, dialog: dialogOf(name, entry) })
  if (opening.current.isOpen !== isOpen)
    opening.current = isOpen ? { isOpen, count: opening.current.count + 1, dialog: dialogOf(name, entry) } : { ...opening.current, isOpen }

  useEffect(() => {
    if (isOpen) {
      setShown(true)
      if (!dialogUnit(name)) {
        tell('willBeImplementedSoon')
        closeModal(name)
      }
      return
    }
    const timer = setTimeout(() => setShown(false), FADE)
    return () => clearTimeout(timer)
  }, [isOpen, name])

  const Unit = isOpen || isShown ? dialogUnit(name) : null
  if (!Unit) return null
  return (
    <FailedDialog
      key={opening.current.count}
      onError={() => {
        tell('errors.chunkLoadError')
        closeModal(name)
      }}
    >
      <DialogContext value={opening.current.dialog}>
        <Suspense fallback={<Expected />}>
          <Unit {...entry} onClose={() => closeModal(name)} />
        </Suspense>
      </DialogContext>
    </FailedDialog>
  )
}

/** Stands for a dialog that is being fetched. */
function Expected() {
  useLayoutEffect(expectDialog, [])
  return null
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
