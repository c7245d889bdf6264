import { createContext, useContext } from 'react'
import type { Chat } from '../../app/chat/chat'
import { conversation } from '../../app/chat/conversation'

/** Where the components inside it read and write: a discussion, or without a provider the open conversation. */
export const ChatContext = createContext<Chat>(conversation)

export const useChat = (): Chat => useContext(ChatContext)
