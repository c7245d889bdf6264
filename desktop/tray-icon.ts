import type { Badge, Platform } from './shells/shell'

/** Red for what the person wants to hear of, grey for what they muted. */
export function badgeOf(count: number, mutedCount: number): Badge {
  if (count) return 'red'
  return mutedCount ? 'grey' : 'none'
}

/** The file of the tray icon among the brand's pictures. */
export function getTrayIconPath(platform: Platform, badge: Badge, isDark: boolean): string {
  const suffix = badge === 'none' ? '' : `-${badge}`
  if (platform === 'win32') return `win/trayicon${suffix}.ico`
  if (platform === 'darwin') return `mac/trayicon-${isDark ? 'dark' : 'light'}${suffix}.png`
  return `linux/trayicon${suffix}.png`
}
