/*
 * Shows the files of an agenda point or an approval as rows, and lets them be added and taken
 * away. Such files are messages whose parent is the item, so useFiles listens to the message
 * database for that thread, and both exported components draw what it returns through Rows.
 * Sending and removing don't touch the list: it changes only when the database reports something.
 */
import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { useIsPending } from '../../../app/bridge/pending'
import { conversation } from '../../../app/chat/conversation'
import { removeItems } from '../../../app/features/items'
import { MessagesDB } from '../../../app/messages/database'
import type { UiMessage } from '../../../app/messages/message'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'
import { MessageContent } from '../../../ui/conversation/content/MessageContent'
import { FileTransferControl } from '../../../ui/conversation/media/File'
import { FileInput } from '../../../ui/kit/components/fields/FileInput'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { DeleteIcon } from '../../../ui/kit/icons'
import { Section } from './Section'

/**
 * The kinds of content that count as files. Whatever else stands in the same thread, such as a
 * plain text, is passed over.
 */
const FILES = ['photo', 'animation', 'video', 'voice', 'document', 'contact', 'location']

/** The files that stand under an item, oldest first. */
function useFiles(peer: UiPeer, parentId: string): readonly UiMessage[] {
  // Empty until the database first answers, so a thread that is still being read looks like one
  // without files.
  const [messages, setMessages] = useState<readonly UiMessage[]>([])
  // The effect depends on the key and not on the peer, because callers make the peer while
  // rendering. A new object with the same key then doesn't bind again.
  const { key } = peer
  useEffect(() => {
    const database = MessagesDB(key)
    const { unbind } = database.bindMessages({
      parentId,
      setMessages,
      // When a single message is reported, the whole thread is read again, so its place in the
      // order needn't be worked out here.
      setSingleMessage: () => void database.getThread(parentId).then(setMessages),
    })
    // Ends the listening when the item or the conversation changes, and when the component goes
    // away.
    return unbind
  }, [key, parentId])
  return messages.filter(({ content }) => FILES.includes(content.content))
}

interface FilesProps {
  peer: UiPeer
  parentId: string
  isAdmin: boolean
  /** Of closed minutes nothing is taken away. */
  isClosed: boolean
}

/** The files of an item as rows. Each can be taken away by whoever sent it, and by administrators. */
export const FileRows = (props: FilesProps) => <Rows {...props} files={useFiles(props.peer, props.parentId)} />

/**
 * Takes the files as a prop instead of listening itself, because FilesSection needs their number
 * too and would otherwise bind twice. On closed minutes the delete button is withheld even from
 * administrators and senders.
 */
function Rows({ peer, isAdmin, isClosed, files }: FilesProps & { files: readonly UiMessage[] }) {
  if (files.length === 0) return null
  return (
    <ul className="flex flex-col gap-1 text-typo-primary">
      {files.map((message) => (
        <FileRow
          key={message.rid}
          peer={peer}
          message={message}
          canDelete={!isClosed && (isAdmin || message.sender.peer.id === Api.getUid())}
        />
      ))}
    </ul>
  )
}

/**
 * While the message or a change to it is under way, the spinner takes the place of the delete
 * button, so nobody can delete twice.
 */
function FileRow({ peer, message: { rid, content, state }, canDelete }: { peer: UiPeer; message: UiMessage; canDelete: boolean }) {
  const intl = useIntl()
  const isPending = useIsPending(rid) || state === 'pending'
  const remove = async () => {
    // Only some contents have a file name. The others, such as a location, get the general
    // question, so the empty name here is never shown.
    const question = { id: 'modals.confirm.deleteEntry', values: { kind: 'file', name: 'fileName' in content ? content.fileName : '' } }
    if (await ask('fileName' in content ? question : 'modals.confirm.deleteItem')) removeItems(peer, [rid])
  }
  // Whatever has a size is drawn as a document, so a video becomes a compact row like the rest.
  // Contents without a size, such as a contact, keep their usual look.
  return (
    <li className="flex items-center gap-2 rounded-lg bg-background-backgroundLight px-2.5 py-1" data-testid="meeting-file">
      <div className="min-w-0 flex-1">
        {'fileSizeText' in content ? (
          <FileTransferControl content={{ ...content, content: 'document' }} />
        ) : (
          <MessageContent content={content} />
        )}
        {state === 'error' && <p className="pb-1 text-error text-xs">{intl.formatMessage({ id: 'message.notSent' })}</p>}
      </div>
      {isPending ? (
        <Spinner className="m-2 text-typo-secondary" />
      ) : (
        canDelete && (
          <IconButton size="small" color="secondary" aria-label={intl.formatMessage({ id: 'common.delete' })} onPress={() => void remove()}>
            <DeleteIcon className="w-5" />
          </IconButton>
        )
      )}
    </li>
  )
}

/** The files of an item, and the way to add one. A chosen file is sent at once. */
export function FilesSection({ canAdd, ...props }: FilesProps & { canAdd: boolean }) {
  const { peer, parentId } = props
  const files = useFiles(peer, parentId)
  const input = useRef<HTMLInputElement>(null)
  const send = async (picked: Promise<File[]>) => {
    // Only the first file is taken, and an empty choice ends here without a notice.
    const [file] = await picked
    if (!file) return
    const isTaken = await conversation.sendFile({ kind: 'document', file }, { peer, parentId })
    if (!isTaken) tell('file.tooLarge')
  }
  // Has to stay below the hooks, since React needs the same ones at each render. Whoever may add
  // still gets the empty section, because the button to add is in its heading.
  if (files.length === 0 && !canAdd) return null
  return (
    <Section titleId="common.file" icon="Attachment" onAdd={canAdd && (() => input.current?.click())}>
      {canAdd && <FileInput ref={input} hidden data-testid="meeting-file-input" onPick={(picked) => void send(picked)} />}
      <Rows {...props} files={files} />
    </Section>
  )
}
