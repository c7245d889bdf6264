export const STEPS = ['price', 'person', 'serial', 'photo', 'video'] as const
export type Step = (typeof STEPS)[number] | 'sent' | 'waiting' | 'rejected'

/** Where the check of an identity goes on, by what the service knows already. */
export const stepOf = (statusType: string): Step => {
  const status = statusType.replace('ACQUIRER_STATUS_', '')
  if (status === 'REGISTER' || status === 'PERSONAL_INFO') return 'serial'
  if (status === 'REGISTER_SERIAL_CARD') return 'photo'
  if (status === 'UPLOAD_SELF_VIDEO') return 'waiting'
  return status === 'REJECT' ? 'rejected' : 'price'
}
