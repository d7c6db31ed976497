/**
 * In a unit test the service shares the page's globals, and a page's Response drops the cookies that an answer sets.
 * Importing this lets the service set them all the same.
 */
const PageResponse = globalThis.Response

globalThis.Response = class extends PageResponse {
  constructor(body?: BodyInit | null, init?: ResponseInit) {
    super(body, init)
    const cookies = new Headers(init?.headers).getSetCookie()
    for (const cookie of cookies) this.headers.append('set-cookie', cookie)
  }
}
