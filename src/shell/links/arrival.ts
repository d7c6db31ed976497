import { createApp, h, shallowRef } from 'vue'
import { finishBinding, type VendorAnswer } from '@/devices/binding/finish-binding'
import { hasOAuthState } from '@/devices/binding/oauth-state'
import { DEVICE_PROVIDER_NAMES, spaceLatinWords } from '@/lib/account/vendors'
import { isOwnWebHost, nativeCallbackUrl } from '@/lib/host/links'
import { isInMiniProgram } from '@/lib/host/native'
import { handleDeviceBindingHandoff, type BindingHandoffResult } from './binding-handoff'
import LinkScreen, { type LinkStep } from './LinkScreen.vue'
import { hostInOAuthState, readVendorAnswer } from './vendor-answer'

/** Shows a step of binding a watch, instead of the app. */
function show(first: LinkStep) {
  const step = shallowRef(first)
  createApp(() => h(LinkScreen, { step: step.value })).mount('#app')
  return step
}

function handoffStep({ phase, vendor, message }: BindingHandoffResult): LinkStep {
  const name = vendor ? DEVICE_PROVIDER_NAMES[vendor] : '设备'
  const titles = {
    redirecting: `正在前往${name}授权`,
    binding: `正在绑定${name}`,
    done: `${name}绑定成功`,
    error: `${name}没有绑上`,
  }
  const isWorking = phase === 'redirecting' || phase === 'binding'
  return {
    title: spaceLatinWords(titles[phase]),
    message: spaceLatinWords(message),
    isWorking,
    next: !isWorking && isInMiniProgram() ? { text: '回到 Strivon', address: '/app' } : undefined,
  }
}

/** The native app completes the binding with the vendor's answer. */
function returnToApp(answer: VendorAnswer & { code: string; state: string }) {
  const address = nativeCallbackUrl(answer.vendor, answer)
  const name = DEVICE_PROVIDER_NAMES[answer.vendor]
  show({
    title: '正在返回 Strivon App',
    message: spaceLatinWords(`正在返回 App 完成${name}绑定，未自动跳回请点下方按钮。`),
    next: { text: '打开 App', address },
  })
  setTimeout(() => location.replace(address), 120)
}

const isComplete = (answer: VendorAnswer): answer is VendorAnswer & { code: string; state: string } =>
  answer.code !== null && answer.state !== null

/**
 * If no binding was started here, passes a complete answer on to the native app or to another of our hosts. Returns
 * whether it did. An answer whose `state` names this host stays here.
 */
async function handOver(answer: VendorAnswer): Promise<boolean> {
  if (!isComplete(answer) || (await hasOAuthState(answer.vendor))) return false
  const host = hostInOAuthState(answer.state)
  if (!isOwnWebHost(host)) {
    history.replaceState(null, '', '/')
    returnToApp(answer)
    return true
  }
  if (host === location.hostname) return false
  const there = new URL(location.href)
  there.hostname = host
  location.replace(there)
  return true
}

/**
 * Returns null if the app shouldn't start. Otherwise, call the returned function once it is known who is signed in.
 */
export async function handleOpeningAddress(): Promise<(() => unknown) | null> {
  const address = new URL(location.href)
  const answer = readVendorAnswer(address)
  const handoff = handleDeviceBindingHandoff(address, answer)
  if (handoff) {
    const step = show(handoffStep(handoff.meanwhile))
    // The next link may differ only in its hash, and then the browser wouldn't reload the page.
    window.addEventListener('hashchange', () => location.reload())
    step.value = handoffStep(await handoff.result)
    return null
  }
  if (!answer) return () => {}
  if (await handOver(answer)) return null
  history.replaceState(null, '', '/')
  return () => finishBinding(answer)
}
