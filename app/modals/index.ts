import type { ExtListArg, GroupTypeName, JsGroup, JsUser } from '../../api'
import type { UiMessage, UiReaction } from '../messages/message'
import type { UiPeer } from '../peers/peer'
import { createValue, useSelected } from '../state'

type Nothing = Record<never, never>

export interface SelectedMessage {
  message: UiMessage
  peer: UiPeer
}

export type Question = string | { id: string; values: Record<string, string | number> }

export interface QuestionOptions {
  /** The words of what the question is about, such as a task's title, drawn below it. */
  what?: string | undefined
  /** What else a deletion does, by the names below "modals.confirm.effects", and to how many things. */
  effects?: readonly (readonly [name: string, count: number])[]
  /** What the button does; otherwise it says "OK". */
  answerId?: string
  /** A third answer, between yes and not answering. */
  other?: { answerId: string; run(): void }
  /** Whom the question is about, drawn above it. */
  about?: { name: string; avatar?: string | null; placeholder?: string; members?: number | undefined }
}

/**
 * The dialogs, and what each is opened with. A feature declares its own where the dialog stands:
 *
 *     declare module '../../app/modals' { interface Modals { examSettings: object } }
 */
export interface Modals {
  /** Opened by `ask`. */
  confirm: { textID: Question; onConfirm(): void } & QuestionOptions
  /** A text to read: one of ours by its id, or a ready one. */
  info: { textId?: string; text?: string }
  warning: { warningText: string; icon?: string; iconColor?: string; onClick?(): void }
  warningWithTwoButtons: { warningText: string; icon?: string; handleClick(): void; handleClose?(): void }
  prompt: { i18nKey: string; callback(text: string): void; validation?(text: string): string | null; textFieldClasses?: string }
  settings: Nothing
  editProfile: Nothing
  activeSessions: Nothing
  blockedUsers: Nothing
  contacts: Nothing
  addContact: Nothing
  contactEdit: { user: JsUser }
  aboutUs: Nothing
  privacy: Nothing
  regulation: Nothing
  hotkeysHelp: Nothing
  browserRecommendation: Nothing
  changelog: { changes: readonly { version: string; changesFa: string }[] }
  deleteAccount: Nothing
  deleteAccountVerification: { hasPassword: boolean }
  selectGroupType: { parentNetworkId?: number | null }
  /** `extArr`: settings that the new group begins with. */
  createGroup: { groupType: GroupTypeName; parentNetworkId?: number | null; extArr?: ExtListArg }
  dialogInfo: { info: JsUser | JsGroup | null; peer: UiPeer; isGuest?: boolean }
  deleteMessage: { peer: UiPeer; message: UiMessage; afterDelete?(): void }
  deleteMultipleMessages: { messages: readonly SelectedMessage[] }
  forward: { selectedMessages: readonly SelectedMessage[] }
  reactions: { reactions: readonly UiReaction[] }
  stickerPacks: { packId: number; packAccessHash: string }
  /** The whole conversation of a group whose page shows something else. */
  rootChat: Nothing
}

export type ModalKey = keyof Modals

export interface Opening {
  isOpen: boolean
  /** Another one each time that a dialog is opened. */
  opening: number
}

/** The dialogs that were opened, the last one on top. A closed one keeps what it was opened with while it fades out. */
type OpenedModals = { readonly [Key in ModalKey]?: Modals[Key] & Opening }

export const ModalStore = createValue<OpenedModals>({})

let openings = 0

export function openModal<Key extends ModalKey>(
  key: Key,
  ...[fields]: object extends Modals[Key] ? [fields?: Modals[Key]] : [fields: Modals[Key]]
): void {
  const { [key]: _, ...others } = ModalStore.getState()
  ModalStore.set({ ...others, [key]: { ...fields, isOpen: true, opening: ++openings } })
}

export function closeModal(key: ModalKey): void {
  const opened = ModalStore.getState()
  if (opened[key]) ModalStore.set({ ...opened, [key]: { ...opened[key], isOpen: false } })
}

export const closeAllModals = (): void => ModalStore.set({})

export const useModal = <Key extends ModalKey>(key: Key): OpenedModals[Key] => useSelected(ModalStore, (opened) => opened[key])

/** Asks a question with two answers. Turning away from it means no, and so does a question that could not be shown. */
export const ask = (textID: Question, options?: QuestionOptions): Promise<boolean> =>
  new Promise((resolve) => {
    const onConfirm = () => resolve(true)
    openModal('confirm', { ...options, textID, onConfirm })
    const end = ModalStore.subscribe(() => {
      const { confirm } = ModalStore.getState()
      if (confirm?.isOpen && confirm.onConfirm === onConfirm) return
      end()
      resolve(false)
    })
  })
