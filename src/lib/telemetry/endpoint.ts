/** Words in the service's paths that are reported as they are. Any other part may be personal. */
const PATH_WORDS = new Set(
  `api statistic train activity activities activity-feedback prompt feedback summary series load-trend best-efforts
  coverage details schedule query team teams members profile plans events jobs status result error cancel context
  langchain conversations chat chat-stream notification list unread-count unread-summary discussion messages
  system-update read login refresh register logout user users account ai ai-traces athlete-profile traces capability
  internal public v1 health actuator storage objects upload avatar image images shares share share-links garmin huawei
  coros suunto zepp polar apple-health device-binding session connect disconnect sync oauth callback imports import
  batch files csv fit tcx segments segment corrections correction preview apply history rollback threshold
  threshold-pace pace-anchor settings preferences injury injuries memory active pending drafts generated plan generate
  skeleton analysis analyses latest search recommendations subscription subscriptions remark remarks check proof proofs
  daily weekly monthly yearly streak feeling feelings statistics training-calendar exports name-suggestion read-all
  update delete create invite invitation join leave approve reject authorize complete download timeline tags token bind
  unbind`.split(/\s+/),
)

function pathOf(address: string): string {
  const path = address.split(/[?#]/, 1)[0]!
  // An address without a scheme is already a path, and `new URL` would throw on it without a base.
  if (!/^[a-z][a-z\d+.-]*:\/\//i.test(path)) return path
  try {
    return new URL(path).pathname
  } catch {
    return '/other'
  }
}

/**
 * A path without its ids, as it may be reported: `/statistic/train/123/series` becomes `/statistic/train/:id/series`.
 */
export function normalizeEndpoint(address: string): string {
  const path = pathOf(address)
  // `other` isn't one of the known words, so without this return the fallback would turn into
  // `/:key`.
  if (path === '/other') return path
  const parts = path.split('/').filter(Boolean)
  // Words must match whole and in the same case. `/users/42/ab12` becomes `/users/:id/:key`, and
  // an unknown word also becomes `:key`.
  const shown = parts.map((part) => (PATH_WORDS.has(part) ? part : /^\d+$/.test(part) ? ':id' : ':key'))
  // Empty parts are gone by now, so doubled and trailing slashes make no difference, and an empty
  // address gives `/`. The limit of 160 characters can cut through a part.
  return `/${shown.join('/')}`.slice(0, 160)
}
