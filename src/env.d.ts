/**
 * Lets typed code set the page's URL where happy-dom provides `window`.
 */
interface Window {
  happyDOM?: { setURL(url: string): void }
}
