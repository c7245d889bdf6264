import { useEffect, useRef } from 'react'
import { Api } from '../../api'

interface Host {
  gid: number
  isNight: boolean
  /** Opens a group by its public name or an invitation. */
  openGroup(name: string): void
}

interface Question {
  action?: unknown
  id?: unknown
  params?: { publicId?: unknown; token?: unknown } | null
}

/** The answer to what the page asks; undefined for questions that nobody knows. */
async function answerTo({ action, params }: Question, { gid, isNight, openGroup }: Host): Promise<string | undefined> {
  switch (action) {
    case 'getInfo':
      return Api.getData(gid)
    case 'getClientInfo':
      return JSON.stringify({ isNight })
    case 'openDialog': {
      const name = params?.publicId || params?.token
      if (typeof name !== 'string' || !name) throw new Error('The page names no group')
      openGroup(name)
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
    const hear = async ({ origin: from, source, data }: MessageEvent<Question | null>) => {
      if (from !== origin || !source || typeof data !== 'object' || !data) return
      try {
        const answer = await answerTo(data, latest.current)
        if (answer !== undefined) source.postMessage({ id: data.id, data: answer }, { targetOrigin: origin })
      } catch (error) {
        console.error('The page of a web channel got no answer', error)
      }
    }
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [address])
}
