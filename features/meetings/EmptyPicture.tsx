/** A table with empty chairs. */
export const EmptyPicture = ({ className }: { className?: string }) => (
  <svg viewBox="0 0 200 150" aria-hidden="true" focusable="false" className={className}>
    <ellipse cx="100" cy="138" rx="80" ry="7" fill="var(--color-primary)" opacity="0.08" />
    {[46, 86, 126].map((x) => (
      <rect key={x} x={x} y="34" width="28" height="40" rx="9" fill="var(--color-primary)" opacity="0.16" />
    ))}
    <rect x="22" y="64" width="156" height="22" rx="11" fill="var(--color-primary)" opacity="0.42" />
    <rect x="42" y="86" width="10" height="48" rx="4" fill="var(--color-primary)" opacity="0.3" />
    <rect x="148" y="86" width="10" height="48" rx="4" fill="var(--color-primary)" opacity="0.3" />
    <rect x="84" y="69" width="32" height="5" rx="2.5" fill="var(--color-background)" />
  </svg>
)
