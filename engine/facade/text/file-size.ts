/*
 * Words a byte count in the largest unit of 1024 that it fills, up to gbytes: 1536 gives 1 with
 * the kbytes text.
 */
import { fill, type I18n } from './i18n'

const UNITS = ['bytes', 'kbytes', 'mbytes', 'gbytes'] as const

/** In whole units of 1024, rounded down. */
export function formatFileSize({ getText }: I18n, bytes: number): string {
  const size = Math.max(0, bytes)
  const step = size < 1024 ? 0 : size < 1024 ** 2 ? 1 : size < 1024 ** 3 ? 2 : 3
  const unit = UNITS[step]!
  return fill(getText(`language.file_size.${unit}`) ?? '', { [unit]: Math.floor(size / 1024 ** step) })
}
