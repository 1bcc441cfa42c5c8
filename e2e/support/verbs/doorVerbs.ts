import type { Visitor } from '../people/Visitor'
import { HOST } from '../platform'

/** What people do at the doors of their account. */
export const doorVerbs = (visitor: Visitor) => ({
  /** Signs in with the form. If a test isn't about this, `signedIn` of the fixture is faster. */
  async signsIn(email = HOST.email, password = HOST.password) {
    await visitor.opens('/Login')
    await visitor.page.getByLabel('Email').fill(email)
    await visitor.fills('Password', password)
    await visitor.presses('Sign In')
  },
})
