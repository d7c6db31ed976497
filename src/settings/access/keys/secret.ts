/** A new API key, in an object that is emptied once the key is no longer shown */
export interface Secret {
  text: string
}
