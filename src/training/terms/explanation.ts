/**
 * Holds the texts of one explanation, of which only the subtitle is optional.
 */
export interface Explanation {
  title: string
  subtitle?: string
  text: string
}
