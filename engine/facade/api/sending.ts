/*
 * Turns what the interface wants to send into message content, hands it on, and edits messages
 * that already exist. Options such as quote, parent and ext are gathered by extras and travel
 * beside the content. Text, cards, places and posts go straight to the messages module; files wait
 * for a pick, whose callback builds the local document and sends it. The edits go through run, so
 * their arguments are converted before the action starts.
 */
import type { ContentArg, SendingOperations } from '../../../api'
import { createContactContent, createLocationContent, createLongPostContent, createUserCardContent } from '../../model/content/create-json'
import { LocalFastThumb, localDocument, localVideo, localVoice } from '../../model/content/local-document'
import { createStickerContent } from '../../model/content/sticker'
import { createTextContent } from '../../model/content/text'
import { contentFromPlain, fromJsPeer, imageFromPlain, itemFromText, long, optionalLong, stickerFromPlain } from '../../plain/from-plain'
import { nextRandomId } from '../../runtime/random'
import { fromBase64 } from '../../schema/binary'
import { extras, flag } from '../args'
import type { Core } from '../core'
import { captionOf } from '../files'
import { account } from '../request'

export function sendingOperations({ modules, run, files }: Core): SendingOperations {
  // Looked up on each call, not once, so a send uses the account of that moment.
  const messages = () => account(modules).messages
  const newRid = () => nextRandomId(modules.surroundings.random)

  // A kind that can't be converted throws here, so forwardMessage stops before anything is sent.
  const content = (given: ContentArg) => {
    const read = contentFromPlain(given)
    if (!read) throw new Error(`A content of the kind ${given.content} can't be sent`)
    return read
  }

  // Kind and name are fixed first, and the function returned takes the arguments in the order of
  // sendAnimationMessage. Photos from the clipboard use it directly with a name of their own.
  const sendPicture =
    (kind: 'photo' | 'animation', name?: string): SendingOperations['sendAnimationMessage'] =>
    (peer, file, caption, parentId, quote, ext, forcePublic, receiverUserId) => {
      account(modules)
      // A forcePublic that flag can't decide counts as false.
      const more = extras({ quote, parentId, ext, forcePublic: flag(forcePublic) ?? false, receiverUserId })
      return files.sendPicture(kind, fromJsPeer(peer), file, caption, more, name)
    }
  const sendPhoto = sendPicture('photo')

  return {
    // The null stands where mentions would go. It is the value sendMessageWithMentionsDetect
    // passes when detection is wanted, so plain texts are handled the same way.
    sendTextMessage: (peer, text, quote, parentId, ext, forcePublic, receiverUserId) =>
      messages().sendMessage(fromJsPeer(peer), text, null, extras({ quote, parentId, ext, forcePublic, receiverUserId })),
    // The third argument is ignored and only keeps the later ones in place. With detect set, the
    // given mentions are ignored as well.
    sendMessageWithMentionsDetect: (peer, text, _, mentions, detect, quote, parentId, ext) =>
      messages().sendMessage(fromJsPeer(peer), text, detect ? null : mentions, extras({ quote, parentId, ext })),
    sendJsonMessage: (peer, json, parentId, rid, ext, forcePublic, receiverUserId) =>
      void messages().send(fromJsPeer(peer), itemFromText(json), extras({ parentId, rid, ext, forcePublic, receiverUserId })),
    forwardMessage: (peer, given, quote) => void messages().send(fromJsPeer(peer), content(given), extras({ quote })),

    sendFileMessage(peer, file, caption, parentId, ext, onProgress, forcePublic, rid, quote, receiverUserId) {
      // The rid is settled before the file is picked, because the progress and the message must
      // share it.
      const id = optionalLong(rid) ?? newRid()
      // The rid comes after the spread so that it replaces whatever extras holds under that name.
      const more = { ...extras({ quote, parentId, ext, forcePublic, receiverUserId }), rid: id }
      // The sender, and the peer below, are fixed before the pick. A file that arrives after the
      // user has moved on still goes to the chat it was meant for.
      const sender = messages()
      // Following starts before the pick, so progress has a listener by the time the file is sent.
      files.follow(id, onProgress)
      const to = fromJsPeer(peer)
      return files.pick(file, 'file', (picked) => {
        // fastThumb is set after the spread, so a plain file goes without a preview whatever the
        // pick holds.
        const document = localDocument({ ...picked, caption: captionOf(caption), fastThumb: undefined })
        sender.sendFile(to, document, more)
      })
    },
    // The order of the last arguments is this one's own.
    sendPhotoMessage: (peer, file, caption, parentId, quote, forcePublic, receiverUserId, ext) =>
      sendPhoto(peer, file, caption, parentId, quote, ext, forcePublic, receiverUserId),
    sendAnimationMessage: sendPicture('animation'),
    sendClipboardPhotoMessage: sendPicture('photo', 'clipboard.jpg'),
    sendVoiceMessage(peer, duration, recording, caption, parentId, quote, ext, forcePublic, receiverUserId) {
      const more = extras({ quote, parentId, ext, forcePublic, receiverUserId })
      const sender = messages()
      const to = fromJsPeer(peer)
      return files.pick(recording, 'voice.opus', (picked) => {
        // The fixed file name follows the spread and so replaces the recording's own. The duration
        // is rounded to a whole number: 3.6 becomes 4.
        const voice = localVoice({ ...picked, fileName: 'voice.opus', duration: Math.round(duration), caption: captionOf(caption) })
        sender.sendFile(to, voice, more)
      })
    },
    sendVideoMessage(
      peer,
      duration,
      file,
      caption,
      parentId,
      ext,
      onProgress,
      thumb,
      quote,
      forcePublic,
      receiverUserId,
      width = 0,
      height = 0,
    ) {
      // The caller can't give a rid here, so each video gets a new one, which links its progress
      // to its message.
      const rid = newRid()
      const more = { ...extras({ quote, parentId, ext, forcePublic, receiverUserId }), rid }
      // The preview may be a data URL or bare base64. The pattern cuts everything up to "base64,",
      // so "data:image/jpeg;base64,AAAA" leaves "AAAA", and text without that mark stays whole. A
      // thumb without image text gives no preview.
      const fastThumb = thumb?.thumb
        ? LocalFastThumb({ w: thumb.w, h: thumb.h, image: fromBase64(thumb.thumb.replace(/^.*base64,/s, '')) })
        : undefined
      const sender = messages()
      files.follow(rid, onProgress)
      const to = fromJsPeer(peer)
      return files.pick(file, 'video.mp4', (picked) => {
        // Sizes are rounded to whole numbers, 1279.6 to 1280, and a width or height left out is
        // sent as 0.
        const size = { w: Math.round(width), h: Math.round(height), duration: Math.round(duration) }
        const video = localVideo({ ...picked, ...size, fastThumb, caption: captionOf(caption) })
        sender.sendFile(to, video, more)
      })
    },

    sendUser: (peer, uid, completeName, photo, parentId, ext, forcePublic, receiverUserId, quote) =>
      void messages().send(
        fromJsPeer(peer),
        createUserCardContent(uid, completeName, photo),
        extras({ quote, parentId, ext, forcePublic, receiverUserId }),
      ),
    sendContact: (peer, name, phones, emails, photo, parentId, forcePublic, quote) =>
      void messages().send(fromJsPeer(peer), createContactContent(name, phones, emails, photo), extras({ quote, parentId, forcePublic })),
    sendLocation(peer, latitude, longitude, street, place, parentId, ext, forcePublic, receiverUserId, quote) {
      // Compared with null and not by truthiness, because 0 is a valid latitude and longitude.
      // Without a peer or a coordinate nothing is sent and no error is raised.
      if (!peer || latitude === null || longitude === null) return
      const location = createLocationContent({ latitude, longitude, street, place })
      messages().send(fromJsPeer(peer), location, extras({ quote, parentId, ext, forcePublic, receiverUserId }))
    },
    sendSticker: (peer, sticker, parentId, ext, forcePublic, receiverUserId, quote) =>
      void messages().send(
        fromJsPeer(peer),
        createStickerContent(stickerFromPlain(sticker)),
        extras({ quote, parentId, ext, forcePublic, receiverUserId }),
      ),
    sendLongPost(peer, title, body, source, sourceLink, summary, images, parentId, ext, forcePublic, receiverUserId, quote) {
      // Without a peer the call ends quietly, before the post is built.
      if (!peer) return
      const post = createLongPostContent({ title, body, source, sourceLink, summary, images: images?.map(imageFromPlain) })
      messages().send(fromJsPeer(peer), post, extras({ quote, parentId, ext, forcePublic, receiverUserId }))
    },

    editMessage: (peer, rid, text) =>
      run('editMessage', (all, to, id) => all.messages.editMessage(to, id, text), fromJsPeer(peer), long(rid)),
    editDocumentMessage: (peer, message, caption) =>
      run(
        'editDocumentMessage',
        async (all, to, id) => {
          // What is stored knows more than the interface, such as a voice note's waveform.
          const stored = all.messages.chats.get(to, id)?.content ?? (message.content && contentFromPlain(message.content))
          // The mimeType field tells file contents from the others, such as text. A message found
          // neither in the store nor in the argument ends here too.
          if (!stored || !('mimeType' in stored)) throw new Error('This message has no caption')
          // A null caption is sent as an empty text, so it clears the caption instead of leaving
          // the old one.
          await all.messages.editDocumentMessage(to, id, stored, createTextContent(caption ?? ''))
        },
        fromJsPeer(peer),
        long(message.rid),
      ),
    // The fourth argument is ignored. A setParentId that flag can't decide counts as false, and a
    // parentId that is not given stays undefined.
    editJsonMessage: (peer, rid, json, _, setParentId, parentId) =>
      run(
        'editJsonMessage',
        (all, to, id, more) => {
          // Parsed before the call because the item's kind decides withoutAct: true for
          // 'longpost', false for the rest.
          const item = itemFromText(json)
          // A note holds what stood there before: it belongs to work, not to words that somebody takes back.
          return all.messages.editJsonMessage(to, id, item, { ...more, withoutAct: item.kind === 'longpost' })
        },
        fromJsPeer(peer),
        long(rid),
        { setParentId: flag(setParentId) ?? false, parentId: optionalLong(parentId) },
      ),
    // The text is parsed inside the action, after the peer and the rid have been converted, so a
    // bad id fails first.
    writeItem: (peer, rid, json, isQuiet) =>
      run('writeItem', (all, to, id) => all.messages.writeItem(to, id, itemFromText(json), isQuiet), fromJsPeer(peer), long(rid)),
  }
}
