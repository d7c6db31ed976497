/** A copy of the set with the item added, or without it if the set already had it */
export function withToggled<Item>(chosen: ReadonlySet<Item>, item: Item): ReadonlySet<Item> {
  const next = new Set(chosen)
  if (!next.delete(item)) next.add(item)
  return next
}
