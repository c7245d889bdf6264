/** A book with coins beside it, for a group that holds no transaction yet. */
export const LedgerPicture = ({ className }: { className?: string }) => (
  <svg viewBox="0 0 240 190" aria-hidden="true" className={className}>
    <ellipse cx="120" cy="170" rx="104" ry="12" fill="currentColor" opacity=".08" />
    <g stroke="var(--color-background-paper)" strokeWidth="3" strokeLinejoin="round">
      <path d="M38 38c28-10 56-8 80 6v116c-24-13-52-15-80-6z" fill="currentColor" opacity=".2" />
      <path d="M198 38c-28-10-56-8-80 6v116c24-13 52-15 80-6z" fill="currentColor" opacity=".32" />
    </g>
    <g fill="none" stroke="currentColor" strokeWidth="5" strokeLinecap="round" opacity=".6">
      <path d="M54 62c16-4 32-3 47 3M54 82c16-4 32-3 47 3M54 102c10-3 20-3 30-1" />
      <path d="m136 92 14-14 12 9 20-22" />
    </g>
    <g stroke="var(--color-background-paper)" strokeWidth="3">
      {[164, 152, 140].map((y) => (
        <path key={y} d={`M160 ${y}v-8h56v8c0 6-12 11-28 11s-28-5-28-11z`} fill="#f5ba14" />
      ))}
      <ellipse cx="188" cy="132" rx="28" ry="11" fill="#ffd65c" />
    </g>
  </svg>
)
