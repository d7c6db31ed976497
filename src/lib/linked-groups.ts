/** Groups items that are linked with each other, also over several steps. `areLinked` must be true both ways round. */
export function linkedGroups<T>(items: readonly T[], areLinked: (one: T, other: T) => boolean): T[][] {
  let groups: T[][] = []
  for (const item of items) {
    const joined = groups.filter((group) => group.some((other) => areLinked(item, other)))
    groups = [...groups.filter((group) => !joined.includes(group)), [item, ...joined.flat()]]
  }
  return groups
}
