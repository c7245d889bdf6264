import { useEffect, useRef } from 'react'
import { Api } from '../../api'

interface Host {
  gid: number
  isNight: boolean
  /** Opens a group by its public name or an invitation. Ends when the person has decided. */
  openGroup(name: string): Promise<void>
}

/** So long nobody is asked anything else: a page that never ends asking would keep people from leaving it. */
const PAUSE = 1000

/** Questions that come while the service is asked the same share its answer. */
const underWay = new Map<number, Promise<string>>()

function dataOf(gid: number): Promise<string> {
  let data = underWay.get(gid)
  if (!data) underWay.set(gid, (data = Api.getData(gid).finally(() => underWay.delete(gid))))
  return data
}

/** Passes one question on, and none until it is answered. */
function oneAtATime(ask: (name: string) => Promise<void>): (name: string) => Promise<void> {
  let isAsking = false
  return async (name) => {
    if (isAsking) return
    isAsking = true
    await ask(name).finally(() => setTimeout(() => (isAsking = false), PAUSE))
  }
}

interface Question {
  action?: unknown
  id?: unknown
  params?: { publicId?: unknown; token?: unknown } | null
}

/** The answer to what the page asks; undefined for questions that nobody knows. */
async function answerTo({ action, params }: Question, host: Host): Promise<string | undefined> {
  switch (action) {
    case 'getInfo':
      return dataOf(host.gid)
    case 'getClientInfo':
      return JSON.stringify({ isNight: host.isNight })
    case 'openDialog': {
      const name = params?.publicId || params?.token
      if (typeof name !== 'string' || !name) throw new Error('The page names no group')
      void host.openGroup(name)
      return '{}'
    }
  }
}

/** Answers what the page of a web channel asks of the program around it. Nobody else is heard, and nobody else hears the answers. */
export function useWebChannelBridge(address: string | null, host: Host): void {
  const latest = useRef(host)
  latest.current = host
  useEffect(() => {
    if (!address) return
    const { origin } = new URL(address)
    const openGroup = oneAtATime((name) => latest.current.openGroup(name))
    const hear = async ({ origin: from, source, data }: MessageEvent<Question | null>) => {
      if (from !== origin || !source || typeof data !== 'object' || !data) return
      try {
        const answer = await answerTo(data, { ...latest.current, openGroup })
        if (answer !== undefined) source.postMessage({ id: data.id, data: answer }, { targetOrigin: origin })
      } catch (error) {
        console.error('The page of a web channel got no answer', error)
      }
    }
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [address])
}
