import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { Api } from '../../../api'
import { whileOnline } from '../../../app/account/online'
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

/**
 * Where a picture can be fetched. Messages bring their address along; pictures in albums and the like ask for it when they are shown.
 * `renew` is for an address that has run out.
 */
export function useAddress(media: MediaContent): { url: string; renew: () => void } {
  const { fileUrl, isUploading } = media
  const { fileId, accessHash } = media.fileReference
  const { data } = useQuery({
    queryKey: ['fileAddress', fileId, accessHash],
    queryFn: async () => (await Api.getFileUrl(fileId, accessHash)) ?? '',
    enabled: !fileUrl && !isUploading && Boolean(fileId) && fileId !== '0',
  })
  const [renewed, setRenewed] = useState({ old: '', url: '' })
  const tried = useRef('')
  const first = fileUrl || data || ''
  const url = first && renewed.old === first ? renewed.url : first
  return {
    url,
    renew() {
      // One that is broken itself is asked for once.
      if (tried.current === first) return
      tried.current = first
      void addressNow(media).then((url) => setRenewed({ old: first, url }))
    },
  }
}
