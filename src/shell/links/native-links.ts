import { keepAppleHealthSynced } from '@/devices/apple-health/auto-sync'
import { finishBinding } from '@/devices/binding/finish-binding'
import { nativeUrlToWebUrl } from '@/lib/host/links'
import { closeInAppBrowser, getLaunchUrl, onAppUrlOpen } from '@/lib/host/native'
import { readVendorAnswer } from './vendor-answer'

/** Inside the shell links come through the phone: while the app runs, or as the reason why it was opened. */
async function follow(link: string) {
  let address: URL
  try {
    address = nativeUrlToWebUrl(link)
  } catch {
    return
  }
  const answer = readVendorAnswer(address)
  if (!answer) return
  await closeInAppBrowser()
  await finishBinding(answer)
}

export async function followNativeLinks() {
  keepAppleHealthSynced()
  void onAppUrlOpen((link) => void follow(link))
  const link = await getLaunchUrl()
  if (link) await follow(link)
}
