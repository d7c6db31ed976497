import { corosApi } from '@/lib/api/coros'
import {
  garminApi,
  huaweiApi,
  polarApi,
  suuntoApi,
  zeppApi,
  type AuthorizationAnswer,
} from '@/lib/api/devices'
import { businessCodeOf, dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { isCanceled } from '@/lib/requests/request-error'
import type { OAuthVendor } from '@/lib/requests/session-values'
import { isNativeApp } from '@/lib/host/native'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { invalidateBinding } from '../binding-reads'
import { openDevices } from '../open'
import { countNewRunsDuring } from './arrivals'
import { trackGarminConnect } from './connect-attempt'
import { FINISH_TEXTS, GARMIN_NOT_COMPLETED_TEXT } from './finish-texts'
import { setGarminDeviceBound } from './garmin-memory'
import { takeOAuthState } from './oauth-state'
import { DEVICE_PROVIDER_NAMES, spaceLatinWords } from '@/lib/account/vendors'

/** What a vendor's page sent back with the runner */
export interface VendorAnswer {
  vendor: OAuthVendor
  code: string | null
  state: string | null
  error: string | null
  errorDescription: string | null
}

const APIS: Record<
  OAuthVendor,
  { completeOAuthCallback: (answer: AuthorizationAnswer) => Promise<ApiEnvelope> }
> = {
  garmin: garminApi,
  huawei: huaweiApi,
  coros: corosApi,
  suunto: suuntoApi,
  zepp: zeppApi,
  polar: polarApi,
}

/** The toasts of `complete` share this id, so that each replaces the previous one. */
const NOTICE = 'device-binding'

function refusalText({ vendor, error, errorDescription }: VendorAnswer): string {
  if (vendor === 'garmin') return GARMIN_NOT_COMPLETED_TEXT
  const name = DEVICE_PROVIDER_NAMES[vendor]
  if (error === 'access_denied') return spaceLatinWords(`已取消${name}授权`)
  return `${spaceLatinWords(`${name}授权失败`)}：${errorDescription ?? error ?? '无授权码'}`
}

/**
 * Completes a binding with the vendor's answer. An answer only counts if this runner has started the binding here, and
 * only once; any other changes nothing.
 */
export async function finishBinding(answer: VendorAnswer) {
  const { vendor, code, state } = answer
  const origin = await takeOAuthState(vendor, state)
  if (origin === 'answered') {
    // In the native app, the link with the answer may be followed again when the page restarts. That needs no message.
    if (!isNativeApp()) toast.info('这次授权已经处理过了，不用再来一次')
    return
  }
  if (origin === 'foreign' && answer.error === 'access_denied') {
    // Some vendors report a refusal without the `state`.
    toast.error(refusalText(answer))
    return
  }
  if (origin === 'foreign' && runnerId.value === null) {
    // The session has probably ended meanwhile, and the expected `state` was lost with it.
    toast.error('登录已失效，请登录后重新绑定', { duration: 10_000 })
    return
  }
  if (origin === 'foreign') {
    toast.error(spaceLatinWords(`${DEVICE_PROVIDER_NAMES[vendor]}授权状态校验失败，请重新绑定`), {
      description: '这次授权不是从这里发起的，你的绑定没有任何变化。',
      duration: 10_000,
    })
    return
  }
  if (vendor === 'garmin') trackGarminConnect('returned')
  openDevices()
  if (!code) toast.error(refusalText(answer))
  else await complete(vendor, { code, state: state! })
}

async function complete(vendor: OAuthVendor, answer: AuthorizationAnswer) {
  const { running, bound, boundWith, failed, errors } = FINISH_TEXTS[vendor]
  // A toast keeps the duration with which it was first shown; it only counts once nothing is loading any more.
  const showProgress = (runs: number) =>
    toast.loading(`${running}${runs ? `已导入 ${runs} 条` : ''}`, { id: NOTICE, duration: 10_000 })
  if (running) showProgress(0)
  try {
    const send = () => APIS[vendor].completeOAuthCallback(answer)
    const data = await dataOf(running ? countNewRunsDuring(send, showProgress) : send())
    const runs = (data as { imported?: number } | null)?.imported
    toast.success(runs && boundWith ? boundWith(runs) : bound, { id: NOTICE, duration: 8000 })
    if (vendor === 'garmin') {
      setGarminDeviceBound(true)
      trackGarminConnect('completed')
    }
  } catch (failure) {
    // The runner has signed out meanwhile.
    if (isCanceled(failure)) return toast.dismiss(NOTICE)
    console.warn('The binding was not completed:', vendor, businessCodeOf(failure))
    toast.error(resolveErrorText(failure, failed, errors), { id: NOTICE, duration: 10_000 })
  }
  await Promise.all([invalidateBinding(vendor), invalidateTraining()])
}
