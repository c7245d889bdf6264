import { useEffect, useRef } from 'react'
import { Api } from '../../../api'
import { parseJson } from '../../../api/exact-json'

export interface Update {
  headerKey: number
  [field: string]: unknown
}

/** Calls the handler of each update of the service by its header number, see `UpdateHeaderKey`, while the component is shown. */
export function useUpdates(handlers: Readonly<Record<number, (update: Update) => void>>): void {
  const latest = useRef(handlers)
  latest.current = handlers
  useEffect(() => {
    const binding = Api.bindUpdateProcessor((json) => {
      // Most updates are typing and presence: the header is looked up before the whole is read.
      const header = /"headerKey":(\d+)/.exec(json)?.[1]
      if (header && Object.hasOwn(latest.current, header)) latest.current[Number(header)]!(parseJson(json) as unknown as Update)
    })
    return () => binding.unbind()
  }, [])
}
