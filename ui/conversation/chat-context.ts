import { createContext, type ReactNode, useContext } from 'react'
import type { Chat } from '../../app/chat/chat'
import { conversation } from '../../app/chat/conversation'
import { listedPart } from '../../app/chat/message-list'
import type { UiMessage } from '../../app/messages/message'
import { useSelected } from '../../app/state'
import type { MenuCommand } from '../kit/components/CommandMenu'

/** Where the components inside it read and write: a discussion, or without a provider the open conversation. */
export const ChatContext = createContext<Chat>(conversation)

export const useChat = (): Chat => useContext(ChatContext)

/** The messages of the chat, with what their list shows beside them. */
export const useListed = (): ReturnType<typeof listedPart> => useSelected(useChat().messages, listedPart)

/** What a feature adds to the messages of its discussions. */
export interface MessageExtras {
  /** Stands above a message, such as that it is the answer to a question. */
  mark?(message: UiMessage): ReactNode
  /** First entries of a message's menu. */
  commands?(message: UiMessage): readonly MenuCommand[]
}

export const MessageExtrasContext = createContext<MessageExtras>({})
