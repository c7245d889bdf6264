import { createContext, useContext, useEffect, useState } from 'react'
import { tellFailure } from '../../../app/failures'
import type { FormPlace } from '../../../app/features/answer-files'
import { heldMessages, holdFile } from '../../../app/features/held-files'
import { followMessages } from '../../../app/messages/follow'
import { lookup } from '../../../app/messages/lookup'
import { type MessageRow, toUiMessage, type UiMessage } from '../../../app/messages/message'
import type { FieldValue, FileAnswer, FormElement } from './element'
import { problemOf } from './rules'

export const FormPlaceContext = createContext<FormPlace>({ peer: null })
export const useFormPlace = (): FormPlace => useContext(FormPlaceContext)

/**
 * The messages that carry the files of an answer; null in place of one that isn't there. Files that wait for the answer to be saved are
 * shown as their messages will be. Null while they are looked up.
 */
export function useMessagesByRids(rids: readonly string[]): readonly (UiMessage | null)[] | null {
  const { peer } = useFormPlace()
  const peerKey = peer?.key
  const wanted = rids.join()
  const [messages, setMessages] = useState<readonly (UiMessage | null)[] | null>(null)
  useEffect(() => {
    if (!peerKey || !wanted) return setMessages([])
    let isOpen = true
    const ids = wanted.split(',')
    const held = heldMessages(peerKey, ids)
    const draw = async (rows: ReadonlyMap<string, MessageRow>, hasChanged: boolean) => {
      const waiting = await held
      if (!isOpen) return
      // What is asked for here and doesn't come is not asked for again until something changes.
      const look = lookup((answer) => void (hasChanged && answer.then(() => draw(rows, false))))
      setMessages(
        ids.map((rid) => {
          const row = rows.get(rid) ?? waiting.get(rid)
          return row ? toUiMessage(row, look) : null
        }),
      )
    }
    const { end } = followMessages(
      peerKey,
      ids,
      (row) => row,
      (rows) => draw(rows, true),
    )
    return () => {
      isOpen = false
      end()
    }
  }, [peerKey, wanted])
  return messages
}

/** An answer with its picked files held, so that it can be stored as it is. Files that the field refuses stay in it, to be read about. */
export function holdingFiles(element: FormElement, value: FieldValue): FieldValue {
  if (!Array.isArray(value) || problemOf(element, value)) return value
  return (value as readonly FileAnswer[]).flatMap((answer) => {
    if (!(answer instanceof File)) return [answer]
    try {
      return [holdFile(answer).rid]
    } catch (error) {
      tellFailure(error)
      return []
    }
  })
}
