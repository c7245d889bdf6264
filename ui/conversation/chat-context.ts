import { createContext, type ReactNode, useContext } from 'react'
import type { Chat } from '../../app/chat/chat'
import { conversation } from '../../app/chat/conversation'
import type { UiMessage } from '../../app/messages/message'
import type { MenuCommand } from '../kit/components/CommandMenu'

/** Where the components inside it read and write: a discussion, or without a provider the open conversation. */
export const ChatContext = createContext<Chat>(conversation)

export const useChat = (): Chat => useContext(ChatContext)

/** What a feature adds to the messages of its discussions. */
export interface MessageExtras {
  /** Stands above a message, such as that it is the answer to a question. */
  mark?(message: UiMessage): ReactNode
  /** First entries of a message's menu. */
  commands?(message: UiMessage): readonly MenuCommand[]
}

export const MessageExtrasContext = createContext<MessageExtras>({})
