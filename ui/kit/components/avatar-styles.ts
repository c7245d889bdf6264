/** Sizes and placeholder colours of all avatars. White letters keep a contrast of 3 to 1 or more on every colour. */
export const AvatarStyles = {
  colors: {
    empty: '#8d939a',
    lblue: '#3f8ba9',
    blue: '#2093cd',
    purple: '#ad62a7',
    red: '#e85a5b',
    orange: '#d9781a',
    yellow: '#e0527e',
    green: '#3f9a4c',
  },
  sizes: {
    tiny: { px: 24, letter: 12 },
    small: { px: 32, letter: 12 },
    normal: { px: 36, letter: 12 },
    medium: { px: 44, letter: 16 },
    large: { px: 60, letter: 20 },
    big: { px: 120, letter: 40 },
    huge: { px: 200, letter: 64 },
    xxxxs: { px: 16, letter: 9 },
    xxxs: { px: 20, letter: 10 },
    xxs: { px: 24, letter: 12 },
    xs: { px: 32, letter: 14 },
    sm: { px: 40, letter: 17 },
    md: { px: 48, letter: 20 },
    lg: { px: 56, letter: 22 },
    xl: { px: 72, letter: 28 },
    xxl: { px: 96, letter: 38 },
    hg: { px: 144, letter: 56 },
  },
} as const

/**
 * Derived from the keys above, so a new colour is allowed wherever this type is used, and a
 * renamed one fails to compile where the old name is still written.
 */
export type AvatarColor = keyof typeof AvatarStyles.colors
/**
 * Two scales stand side by side, and equal widths need not have equal letters: `small` and `xs`
 * are both 32 px, with letters of 12 and 14.
 */
export type AvatarSize = keyof typeof AvatarStyles.sizes
