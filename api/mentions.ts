interface Person {
  readonly nick?: string | null | undefined
  readonly completeName: string
}

/** By what a text calls somebody: new people have no nick. */
const calledName = ({ nick, completeName }: Person): string => (nick || completeName).trim().toLowerCase()

/**
 * Where a text calls people by "@" and their nick or, where they have none, by their whole name, and all who bear it. A name must stand there
 * whole: "@ali" is nobody in "@alice", nor in an address, and "@Daniel Novak" doesn't call whoever has the nick "daniel".
 */
export function callsIn<Called extends Person>(
  text: string,
  people: readonly Called[],
): { offset: number; name: string; people: readonly Called[] }[] {
  if (!text.includes('@')) return []
  const byName = new Map<string, Called[]>()
  for (const person of people) {
    const name = calledName(person)
    const others = byName.get(name)
    if (others) others.push(person)
    else if (name) byName.set(name, [person])
  }
  if (byName.size === 0) return []
  // The first that fits is taken, so the longest stand first.
  const names = [...byName.keys()].sort((one, other) => other.length - one.length)
  const anyName = names.map((name) => name.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&')).join('|')
  return [...text.matchAll(new RegExp(`(?<![\\p{L}\\p{N}_])@(${anyName})(?![\\p{L}\\p{N}_])`, 'giu'))].flatMap(
    ({ 1: name = '', index }) => {
      const called = byName.get(name.toLowerCase())
      return called ? [{ offset: index, name, people: called }] : []
    },
  )
}
