import { render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { KitProvider } from './KitProvider'

// What browsers have and the test page lacks.
window.matchMedia ??= (media) => ({ matches: false, media, addEventListener() {}, removeEventListener() {} }) as unknown as MediaQueryList
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
globalThis.IntersectionObserver ??= class {
  observe() {}
  disconnect() {}
} as unknown as typeof IntersectionObserver
globalThis.CSS ??= { escape: (text: string) => text.replace(/[^\w-]/g, '\\$&') } as typeof CSS

/** For tests: draws a part of the interface inside everything it leans on. A text without a message is its id. */
export const show = (content: ReactNode, messages: Record<string, string> = {}) =>
  render(content, {
    wrapper: ({ children }) => (
      <KitProvider language="en" messages={{ ...BUTTONS, ...messages }}>
        {children}
      </KitProvider>
    ),
  })

const BUTTONS = {
  'button.cancel': 'Cancel',
  'button.clear': 'Clear',
  'button.close': 'Close',
  'button.back': 'Back',
  'button.retry': 'Try again',
  'button.save': 'Save',
}
