import { authApi, type EmailState } from '@/lib/api/account'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { runnerId } from '@/lib/session'

/** The account's email, if it equals `address` and is verified; otherwise null */
export async function findVerifiedEmail(address: string): Promise<ApiEnvelope<EmailState> | null> {
  const { code, data } = unwrapEnvelope(await authApi.getUser(runnerId.value!))
  if (data.email !== address || !data.emailVerified) return null
  return { code, data: { email: address, emailVerified: true } }
}
