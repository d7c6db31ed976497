import type { ConsentStatus, ConsentType } from '../../src/lib/api/consents.ts'
import {
  AI_CONSENT_VERSION,
  PRIVACY_POLICY_VERSION,
  USER_AGREEMENT_VERSION,
} from '../../src/lib/host/legal.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { sampleId } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { worldPart } from '../world.ts'

const currentVersions: Record<ConsentType, string> = {
  USER_AGREEMENT: USER_AGREEMENT_VERSION,
  PRIVACY_POLICY: PRIVACY_POLICY_VERSION,
  AI_DATA_PROCESSING: AI_CONSENT_VERSION,
}
const everything = Object.keys(currentVersions) as ConsentType[]

/** Which texts each person agreed to. The newcomer, like every new account, hasn't been asked yet. */
const consents = worldPart('consents', () => {
  const longStanding = Object.values(sampleId).filter((id) => id !== sampleId.newcomer)
  return new Map(longStanding.map((id) => [id, new Set(everything)]))
})

function statusOf(c: ServiceContext): ConsentStatus {
  const granted = consents(c.get('world')).get(userOf(c))
  const of = (type: ConsentType) => ({ granted: granted?.has(type) ?? false })
  return {
    userAgreement: of('USER_AGREEMENT'),
    privacyPolicy: { ...of('PRIVACY_POLICY'), currentVersion: PRIVACY_POLICY_VERSION },
    aiDataProcessing: of('AI_DATA_PROCESSING'),
  }
}

const routes: Routes = (api) => {
  api.get('/user/consents', requireUser, (c) => ok(c, statusOf(c)))

  api.post('/user/consents', requireUser, async (c) => {
    const { type, version, granted }: { type: ConsentType; version: string; granted: boolean } =
      await c.req.json()
    if (!everything.includes(type) || typeof granted !== 'boolean') return refuse(c, 'invalid-request')
    if (version !== currentVersions[type]) return refuse(c, 'consent-version-outdated')
    const all = consents(c.get('world'))
    const own = all.get(userOf(c)) ?? new Set()
    if (granted) own.add(type)
    else own.delete(type)
    all.set(userOf(c), own)
    return ok(c, statusOf(c))
  })
}

export default routes
