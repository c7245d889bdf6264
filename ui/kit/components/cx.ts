import { type ClassNameValue, extendTailwindMerge } from 'tailwind-merge'

const merge = extendTailwindMerge<'typography' | 'direction'>({
  extend: {
    theme: { shadow: [(value: string) => /^(\d+|message)$/.test(value)], breakpoint: ['tablet', 'laptop', 'desktop', 'large-desktop'] },
    classGroups: { typography: [{ typography: [() => true] }], direction: ['dir-ltr', 'dir-rtl'] },
  },
})

/** Joins class lists; of two classes that set the same property the later one stays. */
export const cx = (...classes: ClassNameValue[]): string => merge(...classes)
