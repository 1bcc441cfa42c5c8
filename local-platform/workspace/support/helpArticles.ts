/*
 * Holds the help articles and searches them in memory. A search is split into words, and an
 * article matches when its title and body together contain all of them in one of the supported
 * languages. The articles are returned as they stand here, in the order of the list, whichever
 * language matched.
 */
import type { HelpArticle } from '@protocol/support'
import { text } from '@/lib/language/text'
import { translateText } from '../../services/translation/translateWords'

/**
 * The tests look articles up by id, so renaming one means changing them too.
 */
const HELP_ARTICLES: readonly HelpArticle[] = [
  {
    id: 'first-meeting',
    title: text('How do I start a meeting?'),
    body: text(
      'Open Rooms and launch one, then share its link. Guests join in their browser and need no account.',
    ),
  },
  {
    id: 'devices',
    title: text('Why can nobody see or hear me?'),
    body: text(
      'Allow the camera and the microphone in your browser’s address bar, then choose the right devices under Settings in the Studio. Close other programs that use them.',
    ),
  },
  {
    id: 'webinars',
    title: text('How do people register for a webinar?'),
    body: text(
      'Schedule a webinar under Sessions and share its registration page. With confirmation emails on, everybody who gets a seat is sent a personal link.',
    ),
  },
  {
    id: 'recordings',
    title: text('Where are my recordings?'),
    body: text(
      'They appear under Recordings once they are processed. A recording stays private until you switch its share link on. Only a replay for registrants opens to them by itself.',
    ),
  },
  {
    id: 'streaming',
    title: text('How do I stream to another platform?'),
    body: text(
      'Save the platform’s stream key under Settings, Integrations. Then choose it when you go live in the Studio.',
    ),
  },
  {
    id: 'team',
    title: text('How do I add a co-host?'),
    body: text('Invite them under Settings, Team & Users, and choose the rooms that they may run.'),
  },
  {
    id: 'payments',
    title: text('How do I take payments?'),
    body: text(
      'Connect your Stripe account under Monetize, Products. What buyers pay by card then goes straight to that account.',
    ),
  },
  {
    id: 'refunds',
    title: text('How do I refund an order?'),
    body: text(
      'Find it under Monetize, Orders, and choose Refund, for all of the money or, unless it came through PayPal, a part. Payments through Stripe and PayPal go back by themselves; any other you return yourself.',
    ),
  },
  {
    id: 'password',
    title: text('How do I change my password?'),
    body: text(
      'Under Settings, Profile. If you have forgotten it, choose “Forgot password?” where you sign in, and reset it with the email that comes.',
    ),
  },
]

/**
 * The language of the reader is not passed in, so every search tries all three.
 */
const LANGUAGES = ['en', 'es', 'pt-br']

/**
 * The articles that hold every word of a search, in the singular or the plural. People search in
 * the language in which they read them.
 */
export function findHelpArticles(search: string): HelpArticle[] {
  // Punctuation separates words, and one final "s" is cut: "Refunds?" becomes "refund", which is
  // found in both "refund" and "refunds". An "s" left over from an apostrophe becomes an empty
  // word, which every text contains. A search without words matches all articles.
  const words = (search.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).map((word) => word.replace(/s$/, ''))
  return HELP_ARTICLES.filter(({ title, body }) =>
    LANGUAGES.some((language) => {
      // Title and body are translated separately, as each is a text of its own, and joined only
      // afterwards, so the words of a search may be spread over both.
      const whole = [title, body]
        .map((sentence) => translateText(sentence, language))
        .join(' ')
        .toLowerCase()
      // Words match anywhere inside the text, even within a longer word. All must be found in the
      // same language; a mix of Spanish and English words matches only if one version contains
      // them all.
      return words.every((word) => whole.includes(word))
    }),
  )
}
