/*
 * Presents Garmin as two device entries, one for each region, over a single shared binding. Both
 * entries come from the same read, and the account's region decides which of them counts as bound;
 * the other then refuses to bind until the first is unbound. Each region has its own authorization
 * flow, whereas unbinding is shared. The last known answer is also remembered on the device, so
 * that a bound account is still recognised when the service can't be reached.
 */
import { computed, watch } from 'vue'
import { garminApi, type GarminBinding, type GarminRegion } from '@/lib/api/devices'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useBinding, type BindingState } from '../binding-reads'
import { trackGarminConnect, trackGarminConnectFailed } from './connect-attempt'
import { unavailablePage, type Device, type DeviceActionKind, type DevicePage } from './device'
import { isGarminDeviceBound, setGarminDeviceBound } from './garmin-memory'
import { forgetOAuthState } from './oauth-state'
import {
  authorizationStatus,
  garminAuthorizationItems,
  garminRegionOf,
  STATUS_CHECKING,
  STATUS_NOT_OPEN,
  STATUS_UNBOUND,
  STATUS_UNKNOWN,
  summarizeAuthorization,
  type DeviceStatus,
} from './status'
import { useAuthorization } from './useAuthorization'
import { useUnbinding } from './useUnbinding'

const NAMES: Record<GarminRegion, string> = {
  CHINA: 'Garmin Connect™ 中国版',
  GLOBAL: 'Garmin Connect™ 国际版',
}
/**
 * `||` rather than `??` lets an empty environment variable fall back to the default too. The value
 * only appears in the page's text.
 */
const SITES: Record<GarminRegion, string> = {
  CHINA: import.meta.env.VITE_GARMIN_CHINA_SITE || 'connect.garmin.cn',
  GLOBAL: import.meta.env.VITE_GARMIN_SITE || 'connect.garmin.com',
}
const OTHER_REGION = { CHINA: 'GLOBAL', GLOBAL: 'CHINA' } as const

const GUIDE = { brand: 'garmin', text: '补绑定前的历史记录' } as const

type Doing = { isBinding: boolean; isUnbinding: boolean }

export function garminStatus(binding: BindingState<GarminBinding>, region: GarminRegion): DeviceStatus {
  if (binding === null) return STATUS_UNKNOWN
  const isBoundHere = Boolean(binding && garminRegionOf(binding) === region)
  // Comes before the check for undefined, so while the binding is being read China shows as not
  // open and only the global entry shows as checking. An account already bound in China skips this
  // line and keeps its real status even if chinaAvailable is false.
  if (region === 'CHINA' && !isBoundHere && !binding?.chinaAvailable) return STATUS_NOT_OPEN
  if (binding === undefined) return STATUS_CHECKING
  return isBoundHere
    ? authorizationStatus(summarizeAuthorization(garminAuthorizationItems(binding)))
    : STATUS_UNBOUND
}

/** Only one account can be bound at a time, of either region. */
export function garminPage(
  binding: BindingState<GarminBinding>,
  region: GarminRegion,
  doing: Doing,
): DevicePage {
  if (binding === null) return unavailablePage('佳明', GUIDE)
  const { isBinding, isUnbinding } = doing
  // The region of the bound account, or null while the binding is still being read. Example for
  // the China page with a global account bound: bound is 'GLOBAL', isHere is false and isElsewhere
  // is true, so the page names the global entry as the place to unbind and disables its own bind
  // button.
  const bound = binding ? garminRegionOf(binding) : null
  const isHere = bound === region
  const isElsewhere = bound !== null && !isHere
  // The global region is open without asking; China has to be confirmed by the server, so it isn't
  // offered while the answer is pending.
  const isOffered = region === 'GLOBAL' || binding?.chinaAvailable === true
  // Blocks the button of both regions while the binding is unknown or a write is running, because
  // either write changes the binding that they share.
  const isStill = binding === undefined || isBinding || isUnbinding
  const account = region === 'CHINA' ? '佳明中国区账号' : '佳明国际账号'
  const otherAccount = region === 'CHINA' ? '佳明国际账号' : '佳明中国账号'
  const bindText = region === 'CHINA' ? '绑定佳明中国' : '绑定佳明'
  return {
    lines: [
      `适用于${account}（在 ${SITES[region]} 注册），绑定后自动同步。`,
      isHere && binding?.garminUserId && `佳明 ID：${binding.garminUserId}`,
      !isOffered && !isHere && '暂未开放，可先从佳明 Connect 导出文件上传。',
      isElsewhere && `当前已绑${otherAccount}；切换需先在「${NAMES[OTHER_REGION[region]]}」解绑。`,
    ],
    authorization: isHere && {
      summary: summarizeAuthorization(garminAuthorizationItems(binding!)),
      hint: '点「重新授权」补勾权限即可，不用先解绑，已有记录不受影响。',
    },
    actions: [
      isHere
        ? { does: 'unbind', text: isUnbinding ? '解绑中...' : '解绑', isBusy: isUnbinding, disabled: isStill }
        : {
            does: 'bind',
            text: isBinding ? '跳转中...' : isOffered ? bindText : '暂未开放',
            isBusy: isBinding,
            disabled: isStill || isElsewhere || !isOffered,
          },
    ],
    guide: GUIDE,
  }
}

export function useGarmin() {
  const { data, binding, isUnread } = useBinding('garmin', garminApi.getBindStatus)
  // Pending reads are skipped, so a missing answer doesn't overwrite what is remembered. An answer
  // of "not bound" does overwrite it, and so ends the fallback below.
  watch(data, (answer) => answer && setGarminDeviceBound(answer.bound))
  /** If the service can't be reached, a remembered binding counts as global, because its region isn't stored. */
  const bindingIn = (region: GarminRegion): BindingState<GarminBinding> =>
    binding.value === null && region === 'GLOBAL' && isGarminDeviceBound() ? { bound: true } : binding.value

  // Has to run during setup for each region, since useAuthorization registers a listener for the
  // return to the page. That is why both flows are created up front and not at the press.
  const useRegion = (region: GarminRegion) =>
    useAuthorization({
      vendor: 'garmin',
      // The region is fixed here by the closure, since useAuthorization passes only the web host.
      // In the mini-program the handoff runs instead of this function, so none of the connect
      // events below are tracked there.
      askStart(webHost) {
        trackGarminConnect('started')
        return garminApi.getOAuthUrl(webHost, region)
      },
      handoff: region === 'CHINA' ? ['garmin-cn', '佳明中国'] : ['garmin', '佳明国际'],
      failed: '无法连接佳明服务',
      leavesPage: true,
      // Runs once the OAuth state is stored but before the address is opened, because afterwards
      // this page may be gone. If opening then fails, onFailed is tracked as well.
      onLeave: () => trackGarminConnect('redirected'),
      onFailed: (failure) => trackGarminConnectFailed(businessCodeOf(failure) || 'oauth-start-failed'),
    })
  const regions = { CHINA: useRegion('CHINA'), GLOBAL: useRegion('GLOBAL') }

  const { unbind, isUnbinding } = useUnbinding({
    service: 'garmin',
    send: garminApi.unbind,
    load: garminApi.getBindStatus,
    question: {
      title: '解绑佳明？',
      description:
        '解绑期间手表上记的训练，重新绑定后不会自动补上，只能从 Garmin Connect 导出文件再上传。已经同步的记录会保留。',
    },
    done: '佳明已解绑',
  })

  // The default argument is evaluated at each call, so inside the computed below it keeps the
  // entry reactive. After a failed read with a remembered binding, the global entry gets { bound:
  // true }, while China gets null and shows the unavailable page.
  const deviceOf = (region: GarminRegion, known = bindingIn(region)): Device => ({
    key: region === 'CHINA' ? 'garmin-china' : 'garmin',
    name: NAMES[region],
    letter: 'G',
    provider: 'GARMIN',
    status: garminStatus(known, region),
    isBound: Boolean(known && garminRegionOf(known) === region),
    isListed: true,
    isUnread: isUnread.value,
    page: garminPage(known, region, {
      isBinding: regions.CHINA.isLeaving.value || regions.GLOBAL.isLeaving.value,
      isUnbinding: isUnbinding.value,
    }),
    // Anything other than 'bind' is taken as unbinding, as garminPage offers no sync button. The
    // stored OAuth state is dropped only after the unbinding has succeeded.
    async act(deed: DeviceActionKind) {
      if (deed === 'bind') await regions[region].authorize()
      else if (await unbind()) await forgetOAuthState('garmin')
    },
  })
  return computed(() => [deviceOf('CHINA'), deviceOf('GLOBAL')])
}
