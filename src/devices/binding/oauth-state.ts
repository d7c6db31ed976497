import {
  oauthStateKey,
  readSessionValue,
  removeSessionValue,
  writeSessionValue,
  type OAuthVendor,
} from '@/lib/requests/session-values'
import { readStored, writeStored } from '@/lib/storage'

/**
 * The OAuth `state` shows that a vendor's answer belongs to a binding that this runner has started here. It is good for
 * one answer; an answer with another `state` doesn't use it up.
 */

const LAST_ANSWERED = 'klvr.oauth.last-answered'

export const rememberOAuthState = (vendor: OAuthVendor, state: string) =>
  writeSessionValue(oauthStateKey(vendor), state)

export const hasOAuthState = async (vendor: OAuthVendor) =>
  Boolean(await readSessionValue(oauthStateKey(vendor)))

export const forgetOAuthState = (vendor: OAuthVendor) => removeSessionValue(oauthStateKey(vendor))

/** `expected`: the awaited answer; its `state` is used up. `answered`: the same answer again. `foreign`: any other */
export async function takeOAuthState(
  vendor: OAuthVendor,
  state: string | null,
): Promise<'expected' | 'answered' | 'foreign'> {
  if (!state) return 'foreign'
  if (state === (await readSessionValue(oauthStateKey(vendor)))) {
    writeStored(LAST_ANSWERED, state)
    await forgetOAuthState(vendor)
    return 'expected'
  }
  return state === readStored(LAST_ANSWERED) ? 'answered' : 'foreign'
}
