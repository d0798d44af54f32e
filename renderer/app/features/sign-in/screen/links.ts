const MARKETING_URL = 'https://www.kiroa.com'

/** Where the sign-in screen leads, on the maker's own site. */
export const LINKS = {
  terms: `${MARKETING_URL}/terms`,
  privacy: `${MARKETING_URL}/privacy`,
  demo: `${MARKETING_URL}/get-started?utm_source=desktop_app&utm_medium=login_screen&utm_campaign=get_kiroa`
}
