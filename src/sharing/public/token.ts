/** The token of a shared link; null for any other address */
export function shareTokenIn({ pathname, search }: Pick<Location, 'pathname' | 'search'>): string | null {
  const [, within] = /^\/+(?:s|ai\/share)\/+(?!thought\/)([^/]+)/.exec(pathname) ?? []
  try {
    return (within && decodeURIComponent(within)) || new URLSearchParams(search).get('share') || null
  } catch {
    return within!
  }
}
