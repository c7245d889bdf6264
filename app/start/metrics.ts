type Analytics = (kind: 'event', name: string, details: Record<string, unknown>) => void

/** Sends an event where the page carries an analytics tag. */
function runAnalytics(name: string, details: Record<string, unknown>): void {
  const tag = (globalThis as { gtag?: Analytics }).gtag
  tag?.('event', name, details)
}

/** The person opened a place that is counted. */
export const reportScreenView = (name: string): void => runAnalytics('screen_view', { screen_name: name })

function observe(type: string, hear: (entries: PerformanceEntry[], observer: PerformanceObserver) => void): void {
  try {
    new PerformanceObserver((list, observer) => hear(list.getEntries(), observer)).observe({ type, buffered: true })
  } catch {
    // This browser doesn't measure it.
  }
}

/** How long the page took to show something, to show its main part, and to answer the first touch. */
export function reportLoadTimings(): void {
  const report = (name: string, value: number) => runAnalytics('timing_complete', { name, value, event_category: 'Lighthouse Metrics' })

  observe('paint', (entries, observer) => {
    const paint = entries.find(({ name }) => name === 'first-contentful-paint')
    if (!paint) return
    report('FirstContentfulPaint', paint.startTime)
    observer.disconnect()
  })

  // The largest part is only known once the person has turned away.
  let largest = 0
  observe('largest-contentful-paint', (entries) => {
    const { renderTime, loadTime } = entries.at(-1) as LargestContentfulPaint
    largest = renderTime || loadTime
  })
  const onHidden = () => {
    if (document.visibilityState !== 'hidden' || !largest) return
    report('LargestContentfulPaint', largest)
    removeEventListener('visibilitychange', onHidden, true)
  }
  addEventListener('visibilitychange', onHidden, true)

  observe('first-input', (entries) => {
    for (const entry of entries as PerformanceEventTiming[]) report('FirstInputDelay', entry.processingStart - entry.startTime)
  })
}
