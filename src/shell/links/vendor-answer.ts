import type { VendorAnswer } from '@/devices/binding/finish-binding'
import { OAUTH_VENDORS } from '@/lib/requests/session-values'

/** Huawei and COROS may still send runners to addresses that the product used before. */
const OLDER = /^(?:\/app)?\/(?:oauth|device)\/(huawei|coros)\/callback$/

/** Reads a vendor's answer from the address to which it sent the runner; null for any other address. */
export function readVendorAnswer({ pathname, searchParams, hash }: URL): VendorAnswer | null {
  const path = pathname.replaceAll(/\/+/g, '/').replace(/\/$/, '')
  const named = OLDER.exec(path)?.[1]
  const vendor = OAUTH_VENDORS.find((name) => name === named || path === `/app/oauth/${name}/callback`)
  if (!vendor) return null
  const isInQuery = searchParams.has('code') || searchParams.has('error')
  // Zepp may answer after the #: `#/back?code=…` or `#code=…`.
  const params =
    vendor === 'zepp' && !isInQuery
      ? new URLSearchParams(hash.slice(1).replace(/^[^?]*\?/, ''))
      : searchParams
  return {
    vendor,
    code: params.get('code') || null,
    state: params.get('state') || searchParams.get('state') || null,
    error: params.get('error') || null,
    errorDescription: params.get('error_description') || null,
  }
}

/** If the binding was started on a web host of ours, the state ends with `:` and that host. */
export const hostInOAuthState = (state: string | null) => state?.slice(state.lastIndexOf(':') + 1) ?? ''
