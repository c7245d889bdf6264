/*
 * Edits the title, body and source of a long post, for a new message or one already sent. The
 * fields live in `post`, while picked pictures wait as files under ids that the body refers to.
 * Sending uploads the pictures still in the text, swaps their ids for the service's, and then
 * either requests the edit or hands the post to the chat. Meanwhile changes are written to a
 * draft, and the refs `isSent` and `isClosed` keep late saves and uploads from acting on a dialog
 * that is finished.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type LongPostImageArg } from '../../../api'
import { type ChatTarget, chatAt } from '../../../app/chat/chat'
import { conversation } from '../../../app/chat/conversation'
import { asSeen, isSeenByAll } from '../../../app/chat/picture'
import { FileTooLarge } from '../../../app/chat/upload'
import { webAddress } from '../../../app/host'
import type { UiContent } from '../../../app/messages/content'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { agreed, postText, replaceText } from '../../../app/own-requests'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer } from '../../../app/peers/peer'
import { capital, percentText } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { useKept } from '../../kit/components/fields/draft'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useKitTexts } from '../../kit/texts'
import type { DialogProps } from '../../main/modals/dialog'
import { tooLargeText } from '../attach/items'
import { imagesOf, isText, type PostBlock, type PostNode, parseLongPostHtml, serializeLongPost, summaryOf } from './codec'
import { createPostEditor, insertImage } from './editor'
import { percentOf, uploadPostImage } from './images'
import { PostEditor } from './PostEditor'
import { isTooLong, keepPostDraft, loadPostDraft, type PostFields, postDraftKey, postJson } from './post'

type LongPost = Extract<UiContent, { content: 'longpost' }>

declare module '../../../app/modals' {
  interface Modals {
    longPost: {
      target: ChatTarget
      /** A sent post that is to be changed. */
      edited?: { rid: string; post: LongPost }
    }
  }
}

/**
 * Built before the line that declares `parseEmpty`, which works because function declarations are
 * hoisted; an arrow function in a `const` would throw here.
 */
const EMPTY: PostFields = { title: '', body: parseEmpty(), source: '', sourceLink: '' }

function parseEmpty(): PostBlock[] {
  return [{ type: 'p', children: [{ text: '' }] }]
}

/**
 * Missing fields become empty strings, so trimming and comparing need no checks for null.
 */
const fieldsOf = ({ title, body, source, sourceLink }: LongPost): PostFields => ({
  title: title ?? '',
  body: parseLongPostHtml(body ?? ''),
  source: source ?? '',
  sourceLink: sourceLink ?? '',
})

/**
 * A picture alone counts as content. Otherwise the tags are stripped from the HTML and the rest is
 * trimmed, so "<p> </p>" is blank.
 */
const isBlank = (body: readonly PostBlock[]) =>
  imagesOf(body).length === 0 &&
  serializeLongPost(body)
    .replace(/<[^>]*>/g, '')
    .trim() === ''

/** Gives pictures the ids that the service knows them by. */
const withIds = <Node extends PostNode>(node: Node, ids: ReadonlyMap<string, LongPostImageArg>): Node => {
  if (isText(node)) return node
  // An id that isn't in the map stays as it is, as with pictures an edited post already had. Nodes
  // are copied, so the body in the editor's state isn't touched.
  if (node.type === 'img') return { ...node, randomId: String(ids.get(node.randomId)?.id ?? node.randomId) }
  return { ...node, children: node.children.map((child) => withIds(child, ids)) }
}

/** Writes a long post, or changes one. It stays open until the post is on its way; what is written outlives the page. */
export default function LongPostModal({ isOpen, onClose, target, edited }: DialogProps<'longPost'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const kit = useKitTexts()
  // In a conversation with a person, or while the group isn't known, pictures are allowed.
  const canSendFile = useGroup(isGroupPeer(target.peer) ? target.peer.id : null)?.canSendFile ?? true
  const stored = edited?.post.imageMap ?? {}
  // Kept from the first render, as is `original`, so the draft's key and the comparison with the
  // old post don't shift if `edited` changes while the dialog is open.
  const [sent] = useState(() => edited && { rid: edited.rid, images: Object.keys(stored) })
  const [original] = useState(() => edited && fieldsOf(edited.post))
  const [picked, setPicked] = useKept<readonly (readonly [id: string, file: File])[]>('pictures', [])
  const files = useMemo(() => new Map(picked), [picked])
  // A draft wins over the sent post, and that over an empty one. The object is also a marker: as
  // long as `post === first`, nothing has been changed.
  const [first] = useState<PostFields>(() => loadPostDraft(target, sent, [...files.keys()]) ?? original ?? EMPTY)
  const [post, setPost] = useState(first)
  const [editor] = useState(createPostEditor)
  // Outlives a failed attempt, so trying again uploads only what is missing.
  const uploaded = useRef(new Map<string, LongPostImageArg>())
  const [progress, setProgress] = useState<number | null>(null)
  const [isSending, setSending] = useState(false)
  const [hasTried, setTried] = useState(false)
  const [failure, setFailure] = useState('')
  const change = (part: Partial<PostFields>) => setPost((before) => ({ ...before, ...part }))

  // Refs and not state, because a timer or an upload that began in an earlier render must see the
  // current value.
  const isSent = useRef(false)
  const isClosed = useRef(false)
  useEffect(() => {
    // Every change restarts the half second, so a draft is written once typing pauses. `pagehide`
    // covers a page that is left before the timer fires.
    if (post === first) return
    const keep = () => !isSent.current && !isClosed.current && keepPostDraft(target, post, sent, [...files.keys()])
    const timer = setTimeout(keep, 500)
    window.addEventListener('pagehide', keep)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('pagehide', keep)
    }
  }, [post, first, sent, target, files])

  // One file after another, so the pictures enter the text in the order they were chosen. A
  // refused one is reported and the rest go on.
  const addPictures = async (picked: Promise<File[]>) => {
    for (const file of await picked) {
      if (!(await isSeenByAll(file))) {
        tell('picture.refused', { name: file.name })
        continue
      }
      const id = Api.createRandomId()
      const shown = await asSeen(file)
      // The function form is needed: the awaits in this loop would leave a list taken from the
      // render out of date. The same id then ties the file to its place in the text.
      setPicked((before) => [...before, [id, shown]])
      insertImage(editor, id)
    }
  }

  const sourceLink = webAddress(post.sourceLink)
  // An empty link is fine; only one that `webAddress` can't read is an error.
  const linkError = post.sourceLink && !sourceLink ? text('formValidation.url') : null
  const bodyError = isBlank(post.body) ? kit('required') : null

  /** Uploads what is still in the text, all at once. What is there already isn't sent a second time. */
  const uploadPictures = async (ids: readonly string[]) => {
    // With pictures a, b and c in the text, where a was uploaded in an earlier attempt and c
    // belongs to the sent post and has no file, only b is left. A picture deleted from the text
    // isn't in `ids` at all.
    const missing = ids.flatMap((id) => (files.has(id) && !uploaded.current.has(id) ? [{ id, file: files.get(id)! }] : []))
    if (missing.length === 0) return
    const parts = missing.map(({ file }) => ({ size: file.size, progress: 0 }))
    setProgress(0)
    await Promise.all(
      missing.map(async ({ id, file }, index) => {
        // Each upload writes to its own entry, and the percentage is worked out anew over all of
        // them.
        const image = await uploadPostImage(file, (share) => {
          parts[index]!.progress = share
          setProgress(percentOf(parts))
        })
        // Noted per picture, so those that finished are remembered even if another one fails and
        // `Promise.all` rejects.
        uploaded.current.set(id, image)
      }),
    )
  }

  const send = async () => {
    // Set before the checks, since the fields show their errors only after a first attempt.
    setTried(true)
    if (!post.title.trim() || bodyError || linkError || isSending) return
    setFailure('')
    // Checked before the pictures are uploaded.
    if (isTooLong(postJson(post, []))) return setFailure(text('longPost.tooLong'))
    setSending(true)
    try {
      // A picture that stands twice in the text is uploaded and listed once.
      const ids = [...new Set(imagesOf(post.body))]
      await uploadPictures(ids)
      // Without a connection that takes for ever, and the dialog may have been closed over it.
      if (isClosed.current) return
      // A fresh upload comes first, then what the sent post had under that id. A picture known to
      // neither is left out of the list.
      const images = ids.flatMap((id) => uploaded.current.get(id) ?? (stored[id] ? [{ ...stored[id], id }] : []))
      const ready = { ...post, sourceLink: sourceLink ?? '', body: post.body.map((block) => withIds(block, uploaded.current)) }
      const json = postJson(ready, images)
      // Measured again, because the list of images and the new ids change the length. Returning
      // here still passes through `finally`, which makes the dialog usable again.
      if (isTooLong(json)) return setFailure(text('longPost.tooLong'))
      if (edited) {
        // Until the service has it, whoever opens the post again goes on from here.
        keepPostDraft(target, ready, sent)
        const words = postText(ready.title, serializeLongPost(ready.body))
        const seen = postText(edited.post.title, edited.post.body)
        // Awaited, so a refusal lands in `catch` and the dialog stays open with the text in it.
        await agreed([replaceText('editJsonMessage', [target.peer, edited.rid, json], { words, seen, draft: postDraftKey(target, sent) })])
      } else {
        const chat = chatAt(target) ?? conversation
        chat.sendLongPost({ ...ready, body: serializeLongPost(ready.body), summary: summaryOf(ready.body), images }, target)
        // The draft goes only after the post was handed over, so an exception before this leaves
        // it in place.
        keepPostDraft(target, null, sent)
      }
      // Without this, a save still waiting on its timer could bring back the draft.
      isSent.current = true
      onClose()
    } catch (error) {
      console.error('A long post could not be sent', error)
      setFailure(error instanceof FileTooLarge ? tooLargeText() : text('message.notSent'))
    } finally {
      setSending(false)
      setProgress(null)
    }
  }

  /** The text stays as a draft, new pictures don't: so it asks what becomes of it. */
  const putAside = () => {
    const throwAway = () => {
      // Set before the draft is removed, for a pending save would otherwise write it again.
      isClosed.current = true
      keepPostDraft(target, null, sent)
      onClose()
    }
    return ask('modals.longPost.putAside', { answerId: 'button.save', other: { answerId: 'button.dontSave', run: throwAway } })
  }
  /** A draft brings the text back, but no new pictures. An edit that is closed is given up. */
  const hasChanges = original
    ? postJson(post, []) !== postJson(original, [])
    : post !== first && (isSending || imagesOf(post.body).length > 0)

  // The editor is given the body it started with, not the current one; what is typed comes back
  // through `onChange` into `post`.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={() => {
        // Stops the delayed save and tells a running upload not to send. As the delayed save no
        // longer acts, the draft of a new post is written here directly, with the latest text.
        isClosed.current = true
        if (!isSent.current) keepPostDraft(target, edited ? null : post, sent)
        onClose()
      }}
      hasChanges={hasChanges}
      {...(!edited && { canClose: putAside })}
      // The text is, without pictures also when the dialog isn't.
      {...(files.size === 0 && { isKept: !isSending })}
      width="sm"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.longPost.modalTitle"
      testId="long-post-modal"
      foot={
        <>
          <span role={failure ? 'alert' : 'status'} className={`min-w-0 flex-1 text-sm ${failure ? 'text-error' : 'text-typo-secondary'}`}>
            {failure || (progress !== null && `${text('modals.longPost.uploadingImages')}\u00a0(${percentText(progress, 0)})`)}
          </span>
          <Button variant="contained" isBusy={isSending} onPress={() => void send()} data-testid="long-post-send" className="min-w-24">
            {text(edited ? 'button.save' : 'button.send')}
          </Button>
        </>
      }
    >
      <TextField
        labelId="modals.longPost.title"
        value={post.title}
        onChange={(title) => change({ title })}
        required
        showError={hasTried}
        disabled={isSending}
        autoFocus
        testId="long-post-title"
      />
      <div className="mb-1.5 font-medium text-sm text-typo-primary leading-5">
        {capital(text('modals.longPost.body'))}
        <span aria-hidden="true" className="ms-1 text-error">
          *
        </span>
      </div>
      <PostEditor
        editor={editor}
        value={first.body as PostBlock[]}
        pictures={{ files, stored }}
        onChange={(body) => change({ body })}
        onPick={canSendFile ? (picked) => void addPictures(picked) : null}
        label={text('modals.longPost.body')}
        isInvalid={hasTried && bodyError !== null}
        disabled={isSending}
      />
      <div className="min-h-6 px-0.5 pt-1 pb-2 text-error text-xs leading-4">{hasTried && bodyError}</div>
      <TextField
        labelId="modals.longPost.source"
        value={post.source}
        onChange={(source) => change({ source })}
        disabled={isSending}
        testId="long-post-source"
      />
      <TextField
        labelId="modals.longPost.sourceLink"
        type="url"
        value={post.sourceLink}
        onChange={(sourceLink) => change({ sourceLink: sourceLink.trim() })}
        error={linkError}
        showError={hasTried}
        disabled={isSending}
        testId="long-post-source-link"
      />
    </ModalFrame>
  )
}
