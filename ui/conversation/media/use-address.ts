import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { Api } from '../../../api'
import { whenConnected, whileOnline } from '../../../app/account/online'
import { useFileUrl } from '../../kit/components/fields/FileField'
import type { MediaContent } from './album-items'

type Addressed = Pick<MediaContent, 'fileUrl' | 'fileReference'>

/**
 * Where a file can be fetched now. The service's addresses hold for some hours, and a conversation may be open all day with those that
 * its messages brought along.
 */
export async function addressNow({ fileUrl, fileReference: { fileId, accessHash } }: Addressed): Promise<string> {
  // One's own file that is still being sent lies on this device.
  if (fileUrl.startsWith('blob:') || !accessHash) return fileUrl
  try {
    return (await whileOnline(Promise.resolve(Api.getFileUrl(fileId, accessHash)))) || fileUrl
  } catch (error) {
    console.warn('A file has no new address', error)
    return fileUrl
  }
}

/** So often a file is asked for again, each time after a longer while: its address has run out, or the line broke. */
const ATTEMPTS = 5
const pauseBefore = (attempt: number): number => (attempt === 1 ? 0 : 250 * 4 ** (attempt - 1))

/**
 * Where a picture can be fetched. Messages bring their address along; pictures in albums and the like ask for it when they are shown.
 * `renew` is for one that could not be fetched; `turn` then changes, also where the address is still the same.
 */
export function useAddress(
  media: Addressed & Pick<MediaContent, 'isUploading'>,
  rid?: string,
): { url: string; turn: number; renew: () => void } {
  const { fileUrl, isUploading } = media
  const { fileId, accessHash } = media.fileReference
  const { data } = useQuery({
    queryKey: ['fileAddress', fileId, accessHash],
    queryFn: async () => (await Api.getFileUrl(fileId, accessHash)) ?? '',
    enabled: !fileUrl && !isUploading && Boolean(fileId) && fileId !== '0',
  })
  // After a restart the file itself is the engine's.
  const { data: waiting } = useQuery({
    queryKey: ['waitingFile', rid],
    queryFn: async () => (await Api.getWaitingFile(rid!)) ?? null,
    enabled: !fileUrl && isUploading && rid !== undefined,
  })
  const own = useFileUrl(fileUrl || !isUploading ? null : waiting)
  const [renewed, setRenewed] = useState({ old: '', url: '', turn: 0 })
  const failed = useRef({ url: '', times: 0 })
  const first = fileUrl || own || data || ''
  return {
    url: first && renewed.old === first ? renewed.url : first,
    turn: renewed.turn,
    async renew() {
      const times = failed.current.url === first ? failed.current.times + 1 : 1
      failed.current = { url: first, times }
      if (times > ATTEMPTS) return
      await new Promise((resolve) => setTimeout(resolve, pauseBefore(times)))
      await whenConnected()
      const url = await addressNow(media)
      setRenewed(({ turn }) => ({ old: first, url, turn: turn + 1 }))
    },
  }
}
