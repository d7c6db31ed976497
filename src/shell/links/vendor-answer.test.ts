/*
 * Feeds whole addresses to `readVendorAnswer` and compares vendor, code and state as one string,
 * with undefined for an address that is no answer.
 */
import { expect, test } from 'vitest'
import { readVendorAnswer } from './vendor-answer'

// Only Zepp's answer is also looked for after the `#`, so the same form of address for Garmin
// names the vendor but yields two nulls.
test.each([
  ['/app/oauth/polar/callback?code=a&state=b', 'polar a b'],
  ['/app//oauth/polar/callback/?code=a&state=b', 'polar a b'],
  ['/app/oauth/zepp/callback#/back?code=a&state=b', 'zepp a b'],
  ['/app/oauth/zepp/callback?state=b#code=a', 'zepp a b'],
  ['/app/oauth/garmin/callback#/back?code=a&state=b', 'garmin null null'],
  ['/device/huawei/callback?code=a&state=b', 'huawei a b'],
  ['/app/device/coros/callback?code=a&state=b', 'coros a b'],
  ['/device/polar/callback?code=a&state=b', undefined],
  ['/app/oauth/elsewhere/callback?code=a&state=b', undefined],
])('the address %s is read as the vendor’s answer “%s”', (address, expected) => {
  const answer = readVendorAnswer(new URL(address, 'https://strivon.example'))
  expect(answer ? `${answer.vendor} ${answer.code} ${answer.state}` : undefined).toBe(expected)
})
