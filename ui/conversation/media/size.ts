/** A picture's size on the screen: a wide one is bounded by its width, any other by its height. */
export function fitMediaSize(width: number, height: number, maxWidth = 300, maxHeight = 400): { width: number; height: number } {
  const scale = width > height ? Math.min(1, maxWidth / width) : Math.min(1, maxHeight / height)
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** Whole minutes and seconds, "1:05". */
export function formatDuration(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
