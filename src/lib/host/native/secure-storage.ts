import { nativePlugins } from './app'

/** The phone's protected storage, for the session. Only for the native app; failures reach the caller. */
export const secureStorage = {
  get: async (key: string): Promise<string | null> =>
    (await (await nativePlugins()).SecureStorage.get({ key })).value ?? null,
  set: async (key: string, value: string) => (await nativePlugins()).SecureStorage.set({ key, value }),
  remove: async (key: string) => (await nativePlugins()).SecureStorage.remove({ key }),
}
