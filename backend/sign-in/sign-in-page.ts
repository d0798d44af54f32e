/*
 * Carries a sign-in from the browser to the desktop app. The page seals a token for each user and
 * puts it, with the state from the app's request, into a link that opens the app. Posting that
 * token back exchanges it for a session, while the page asks the outcome route until that has
 * happened. The routes are tied together by what signIns remembers about the token.
 */
import { Hono } from 'hono'
import { html } from 'hono/html'
import type { BackendParts } from '../backend-parts.ts'
import { webPage } from '../http/web-page.ts'

const TITLE = 'Sign in to Kiroa'

/** The page on which a person signs the desktop app in, and the exchange that follows it. */
export function signInRoutes({ records, signIns }: BackendParts): Hono {
  return new Hono()
    .get('/desktop-auth', (context) => {
      const { state, client } = context.req.query()
      if (!state || client !== 'DESKTOP') {
        return context.html(webPage(TITLE, html`<p>Open this page from the sign-in button of the Kiroa app.</p>`), 400)
      }
      const people = records.of('user').all()
      // Each view of the page issues new tokens for all users. URLSearchParams escapes the state,
      // so that an & in it can't start another parameter.
      const links = people.map(
        ({ id }) => `kiroa-desktop://auth-callback?${new URLSearchParams({ sealed: signIns.seal(id), state }).toString()}`
      )
      const choices = people.map(
        ({ display_name, job_title }, index) => html`
          <label>
            <input type="radio" name="person" value="${links[index]}" ${index === 0 ? 'checked' : ''} />
            <strong>${display_name}</strong> <small>${job_title}</small>
          </label>
        `
      )
      // The link starts with the first person, whose button is checked, and follows each change. A
      // click builds the outcome address from the link's own query and asks again 500 ms after
      // each negative answer.
      const content = html`
        <p>Who are you at ${signIns.organization.display_name} today?</p>
        ${choices}
        <a href="${links[0]}">Open Kiroa</a>
        <script>
          const link = document.querySelector('a')
          document.addEventListener('change', ({ target }) => (link.href = target.value))
          link.addEventListener('click', async () => {
            const outcome = '/desktop-auth/outcome' + new URL(link.href).search
            while (!(await (await fetch(outcome)).json()).isSignedIn) await new Promise((resolve) => setTimeout(resolve, 500))
            document.querySelector('main').innerHTML = '<h1>You are signed in</h1><p>Kiroa is open. You can close this page.</p>'
          })
        </script>
      `
      return context.html(webPage(TITLE, content))
    })
    .get('/desktop-auth/outcome', (context) => context.json({ isSignedIn: signIns.wasUnsealed(context.req.query('sealed') ?? '') }))
    .post('/api/auth/desktop-token-unseal', async (context) => {
      // A body that isn't JSON becomes undefined and so gets the 400 below instead of an
      // exception.
      const body: unknown = await context.req.json().catch(() => undefined)
      const sealed = body && typeof body === 'object' && 'sealed' in body ? body.sealed : undefined
      if (typeof sealed !== 'string' || !sealed) return context.json({ error: 'A sealed token is needed' }, 400)
      // Unsealing uses the token up, so a repeated request gets the same 401 as an expired or
      // unknown token.
      const session = signIns.unseal(sealed)
      return session ? context.json(session) : context.json({ error: 'This sign-in has expired. Please start it again.' }, 401)
    })
}
