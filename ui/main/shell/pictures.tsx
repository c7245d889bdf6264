/** Two bubbles at rest. */
export const QuietPicture = ({ className }: { className?: string }) => (
  <svg viewBox="0 0 200 150" aria-hidden="true" focusable="false" className={className}>
    <ellipse cx="100" cy="138" rx="76" ry="7" fill="var(--color-primary)" opacity="0.08" />
    <path
      d="M34 22h78a20 20 0 0 1 20 20v26a20 20 0 0 1-20 20H58L36 106V88h-2a20 20 0 0 1-20-20V42a20 20 0 0 1 20-20z"
      fill="var(--color-primary)"
      opacity="0.16"
    />
    <path
      d="M166 52H96a18 18 0 0 0-18 18v22a18 18 0 0 0 18 18h52l18 16v-16a18 18 0 0 0 18-18V70a18 18 0 0 0-18-18z"
      fill="var(--color-primary)"
      opacity="0.42"
    />
    {[108, 131, 154].map((x) => (
      <circle key={x} cx={x} cy="81" r="5.5" fill="var(--color-background)" />
    ))}
  </svg>
)

/** A house with the people who belong to it. */
export const OrganisationPicture = ({ className }: { className?: string }) => (
  <svg viewBox="0 0 200 150" aria-hidden="true" focusable="false" className={className}>
    <ellipse cx="100" cy="138" rx="80" ry="7" fill="var(--color-primary)" opacity="0.08" />
    <rect x="66" y="20" width="68" height="116" rx="6" fill="var(--color-primary)" opacity="0.42" />
    <rect x="26" y="62" width="40" height="74" rx="6" fill="var(--color-primary)" opacity="0.16" />
    <rect x="134" y="62" width="40" height="74" rx="6" fill="var(--color-primary)" opacity="0.16" />
    {[36, 58, 80].map((y) =>
      [80, 95, 110].map((x) => <rect key={`${x} ${y}`} x={x} y={y} width="10" height="12" rx="2" fill="var(--color-background)" />),
    )}
    <path d="M91 136v-22a9 9 0 0 1 18 0v22z" fill="var(--color-background)" />
  </svg>
)
