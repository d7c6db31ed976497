import {
  oauthStateKey,
  readSessionValue,
  removeSessionValue,
  writeSessionValue,
  type OAuthVendor,
} from '@/lib/requests/session-values'
import { readStored, writeStored } from '@/lib/storage'

/**
 * The word by which a vendor's answer is known to belong to a binding that this runner began here. It is good for one
 * answer; a stranger's leaves it in place.
 */

const LAST_ANSWERED = 'klvr.oauth.last-answered'

export const rememberOAuthState = (vendor: OAuthVendor, state: string) =>
  writeSessionValue(oauthStateKey(vendor), state)

export const hasOAuthState = async (vendor: OAuthVendor) =>
  Boolean(await readSessionValue(oauthStateKey(vendor)))

export const forgetOAuthState = (vendor: OAuthVendor) => removeSessionValue(oauthStateKey(vendor))

/** What an answer with this word is to us */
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
