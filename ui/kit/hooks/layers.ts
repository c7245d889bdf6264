import { createContext, type RefObject, useContext, useEffect, useRef, useState } from 'react'
import { pageStorage } from '../../../api/page-storage'
import { hasUnkeptUploads } from '../../../app/chat/unkept-uploads'
import { isSavingSettings } from '../../../app/features/settings'
import { isDesktop } from '../../../app/host'
import { getBreakpoint, isTouch } from './layout'

/** What Back closes: a dialog, picture, drawer or menu over the page, or something that the page shows for a while, such as a search. */
export interface Layer {
  /** What takes the keyboard, where it lies over the page. */
  dialog?: RefObject<HTMLElement | null> | undefined
  /** As the person closes it, who may be asked first. False: it stays open. */
  close(): unknown
  /** Goes back to an earlier page inside it, and tells whether there was one. */
  back?(): boolean
  /** Whether closing it would throw something away. */
  hasChanges?(): boolean
  /** Whether the changes outlive the page. */
  isKept?(): boolean
  /** Whether they are being saved. */
  isBusy?(): boolean
  /** Closes with whatever opens next, such as a menu: it would stand above that, and the keyboard would reach neither. */
  isPassing?: boolean
  /** The address over which it was opened. */
  address: string
  around: Layer | null
  /** How many pages inside hold unsaved work of their own. */
  unsaved: number
}

/** Those that are open, the topmost last. */
const layers: Layer[] = []

// On a narrow window or a touch screen every open layer has an entry of the browser's history above the page's own one, so that Back closes
// it. Once it is closed by hand its entry stays, for the next layer; Back passes over it. Taking it out at once would end a
// move to another page that begins in the same moment.

const place = () => {
  const { idx, layer = 0 } = (globalThis.history?.state ?? {}) as { idx?: number; layer?: number }
  // A page whose address was typed or linked to has no number, and those after it have none that equals itself: the address names them.
  return { page: Number.isInteger(idx) ? idx : globalThis.location?.href, layer }
}
let last = place()

export const hasBackSteps = (): boolean => ['mobile', 'tablet'].includes(getBreakpoint()) || isTouch()

function keepBackSteps(): void {
  if (hasBackSteps()) while (place().layer < layers.length) history.pushState({ ...history.state, layer: place().layer + 1 }, '')
  last = place()
}

/** The path of every page by its number in the browser's history, as far as it was shown since the program started. */
const paths = new Map<number, string>()
const pathHere = () => location.hash.slice(1).split('?')[0]!

/** To be called after every change of the address: what is still open stands above the new page, too. */
export function followAddress(): void {
  if (place().page !== last.page) keepBackSteps()
  const { page } = place()
  // After one without a number, such as that of a notification, the numbers go on from 1.
  paths.set(typeof page === 'number' ? page : 0, pathHere())
}

/** The page that somebody is leaving, by its number. */
let left: number | null = null
/** Goes back to the last page, whatever is open on this one, if it has that path. */
export function leaveFor(path: string): boolean {
  const { page } = place()
  if (typeof page !== 'number' || paths.get(page - 1) !== path) return false
  left = page
  history.back()
  return true
}

async function onBack() {
  const before = last
  last = place()
  if (last.page === left) return history.back()
  left = null
  if (last.page !== before.page) return keepBackSteps()
  if (last.layer >= before.layer) return
  if (layers.length <= last.layer) return history.back()
  const top = layers.at(-1)!
  if (top.back?.() || (await top.close()) === false) keepBackSteps()
}
export const followBack = (signal: AbortSignal): void => window.addEventListener('popstate', () => void onBack(), { signal })

/** The layer that the component stands in; it can't close without what it holds. */
export const LayerAround = createContext<Layer | null>(null)

/** Puts what the caller shows among the open layers. */
export function useLayer(isOpen: boolean, layer: Omit<Layer, 'address' | 'around' | 'unsaved'>): Layer {
  const around = useContext(LayerAround)
  const latest = useRef(layer)
  latest.current = layer
  const [own] = useState(() => {
    const made: Layer = {
      close: () => latest.current.close(),
      back: () => latest.current.back?.() ?? false,
      hasChanges: () => made.unsaved > 0 || (latest.current.hasChanges?.() ?? false),
      isKept: () => latest.current.isKept?.() ?? false,
      isBusy: () => latest.current.isBusy?.() ?? false,
      isPassing: layer.isPassing ?? false,
      dialog: layer.dialog,
      address: '',
      around,
      unsaved: 0,
    }
    return made
  })
  useEffect(() => {
    if (!isOpen) return
    for (const { isPassing, close } of [...layers]) if (isPassing) void close()
    own.address = location.href
    layers.push(own)
    keepBackSteps()
    return () => void layers.splice(layers.indexOf(own), 1)
  }, [isOpen, own])
  return own
}

/** For a page inside a dialog's frame that is saved by itself: leaving it asks first, too. */
export function useUnsaved(hasChanges: boolean): void {
  const layer = useContext(LayerAround)
  useEffect(() => {
    if (!layer || !hasChanges) return
    layer.unsaved++
    return () => void layer.unsaved--
  }, [layer, hasChanges])
}

/** Closes what would throw nothing away, without a question, but for what was opened over `address`. Tells whether all is closed. */
export function closeUnchangedLayers(address?: string): boolean {
  const kept = new Set<Layer | null>()
  for (const layer of [...layers].reverse()) {
    if (layer.address === address || layer.hasChanges?.() || kept.has(layer)) kept.add(layer).add(layer.around)
    else void layer.close()
  }
  return kept.size === 0
}

/** The dialog, picture, drawer or menu in front of all others. */
export const topLayer = (): Layer | undefined => layers.findLast(({ dialog, isPassing }) => dialog || isPassing)

/** Lists and calendars that fields open by themselves, but for those that fade out. */
const hasOpenList = () => document.querySelector('[data-placement]:is([role=dialog], [data-trigger]):not([data-exiting])') !== null

/** Whether something lies over the page, or over what is given: keys, dropped files and the like are for that. */
export function isCovered(below?: Element): boolean {
  const top = topLayer()
  return (top !== undefined && !(below && top.dialog?.current?.contains(below))) || hasOpenList()
}

const isUnkept = ({ hasChanges, isKept }: Layer) => hasChanges?.() && !isKept?.()

/** Whether all that is written in what is open can wait: not what would be lost, nor what is being saved and would be saved once more. */
export const canWait = (): boolean => !layers.some((layer) => isUnkept(layer) || layer.isBusy?.())

/** Tell whether something would be lost with the page that no layer holds. */
export const holders = new Set<() => boolean>()

const hasUnsaved = () => isSavingSettings() || hasUnkeptUploads() || layers.some(isUnkept) || [...holders].some((holds) => holds())

/** Before the page goes with something that nobody else has, the browser asks. The window of the desktop program has no such question. */
export const followLeaving = (signal: AbortSignal): void =>
  window.addEventListener(
    'beforeunload',
    (event) => {
      if (!isDesktop() && !pageStorage.isEnding && hasUnsaved()) event.preventDefault()
    },
    { signal },
  )
