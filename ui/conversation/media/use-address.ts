import { useQuery } from '@tanstack/react-query'
import { Api } from '../../../api'
import type { MediaContent } from './album-items'

/** Where a picture can be fetched. Messages bring their address along; pictures in albums and the like ask for it when they are shown. */
export function useAddress({ fileUrl, fileReference: { fileId, accessHash }, isUploading }: MediaContent): string {
  const { data } = useQuery({
    queryKey: ['fileAddress', fileId],
    queryFn: async () => (await Api.getFileUrl(fileId, accessHash)) ?? '',
    enabled: !fileUrl && !isUploading && Boolean(fileId) && fileId !== '0',
  })
  return fileUrl || data || ''
}
