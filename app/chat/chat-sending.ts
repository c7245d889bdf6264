import { Api, type JsExt, type QuoteArg, type StickerArg, type UploadCallback } from '../../api'
import { showOwnFile } from '../messages/own-files'
import { originalOf } from '../picked-files'
import type { Store } from '../state'
import type { ChatTarget } from './chat'
import type { ComposerAction, ComposerState } from './composer'
import { asSeen, resizePhoto } from './picture'
import type { Attachment, LongPost } from './send'
import * as sending from './send'
import { textParts } from './text-parts'
import { dropProgress, keepAsDownloaded, updateProgress } from './transfers'
import { noteUpload } from './unkept-uploads'

const PICTURES = new Set<Attachment['kind']>(['photo', 'clipboard', 'animation'])
const SHOWN = new Set<Attachment['kind']>([...PICTURES, 'video'])
/** What the engine calls every picture from the clipboard. */
const CLIPBOARD_NAME = 'clipboard.jpg'

/** An open chat, as far as sending needs it. */
interface Place {
  readonly compose: Store<ComposerState>
  dispatch(action: ComposerAction): void
  here(): ChatTarget
  isAt(at: ChatTarget): boolean
  keepDraft(): void
  /** Empties the composer. */
  clean(): void
}

/** What is sent from a chat: in the open place as an answer, where one was begun. */
export function createSending({ compose, dispatch, here, isAt, keepDraft, clean }: Place) {
  const quoted = (): QuoteArg | null => {
    const { replySource } = compose.getState()
    if (!replySource) return null
    const { rid, sender, content } = replySource
    return { peer: here().peer, rid, sender, content }
  }

  const sendingTo = (to = here()) => {
    const { peer, parentId = null, isPublic = null, receiverId = null } = to
    const ext = parentId && isPublic ? [Api.createExtBool('is-public', 'true')] : []
    return { peer, parentId, isPublic, receiver: receiverId === null ? null : String(receiverId), ext, quote: isAt(to) ? quoted() : null }
  }

  /** Sends a text, the composer's own without an argument, as an answer where one was begun. The composer is empty afterwards. */
  function sendText(text = compose.getState().text): void {
    const to = sendingTo()
    // A discussion takes a text of any length as one message.
    for (const part of to.parentId ? [text] : textParts(text)) sending.sendText(to, part)
    clean()
  }

  /** What a button in a message asks to send. The composer keeps its text. */
  const sendCommand = (text: string): void => sending.sendText({ ...sendingTo(), quote: null }, text)

  /**
   * Sends a file to the place where it was picked, which may no longer be the open one. The first one is the answer, where one was
   * begun. False when the service takes none of this size.
   */
  async function sendFile({ ext, ...attachment }: Attachment & { ext?: JsExt | null }, at = here()): Promise<boolean> {
    const { kind } = attachment
    const rid = Api.createRandomId()
    const onProgress: UploadCallback = (_, progress) => {
      noteUpload(progress.rid, file, progress.state)
      updateProgress(progress.rid, {
        percentage: progress.state === 'Uploading' ? progress.progress * 100 : progress.state === 'Uploaded' ? 100 : 0,
      })
      if (progress.state === 'Uploaded') keepAsDownloaded(originalOf(attachment.file), progress.fileId)
    }

    const picked = attachment.file
    const file = kind === 'photo' ? await resizePhoto(picked) : SHOWN.has(kind) ? await asSeen(picked) : picked
    await Api.prepareFile(file, PICTURES.has(kind))
    // From here on all is done in one moment.
    const to = sendingTo(at)
    if (kind !== 'document') showOwnFile(file, kind === 'clipboard' ? CLIPBOARD_NAME : file.name)
    const isAccepted = sending.sendFile(
      { ...to, ext: ext ? [...to.ext, ext] : to.ext },
      { caption: '', ...attachment, file },
      { rid, onProgress },
    )
    if (!isAccepted) dropProgress(rid)
    else if (to.quote) {
      dispatch({ type: 'COMPOSE_REPLY_CANCEL' })
      keepDraft()
    }
    return isAccepted
  }

  function sendSticker(sticker: StickerArg): void {
    sending.sendSticker(sendingTo(), sticker)
    // It answers what was to be answered; the text beside it stays.
    dispatch({ type: 'COMPOSE_REPLY_CANCEL' })
    keepDraft()
  }

  /** Throws when the service would not take a post of this size. */
  function sendLongPost(post: LongPost, at = here()): void {
    const to = sendingTo(at)
    sending.sendLongPost(to, post)
    if (!to.quote) return
    dispatch({ type: 'COMPOSE_REPLY_CANCEL' })
    keepDraft()
  }

  return { sendText, sendCommand, sendFile, sendSticker, sendLongPost }
}
