/*
 * Supplies the wording of the promo page as plain lists, which the page maps to cards, chat lines
 * and footer links. The wording goes through text() so that it can be translated at render, while
 * the chat authors' names stay as they are. The card lists share the title and body fields that a
 * tile expects, and the page uses the title as React key, so titles must differ within a list.
 */
import { Gift, ShieldCheck, ShoppingBag } from 'lucide-react'
import { text } from '@/lib/language/text'
import { LEGAL_LINKS } from '@/lib/links/legalLinks'

/** What the promo page says of the product. */

export const CHAT_SAMPLE = [
  { role: 'host', author: 'Maya', line: text('The link to buy is in the chat!') },
  { role: 'plain', author: 'Tom', line: text('It replaced my page.') },
  { role: 'question', author: 'Priya', line: text('Where did the stream go?') },
  { role: 'plain', author: 'Omar', line: text('I lost the sound too.') },
  { role: 'question', author: 'Ines', line: text('What did I miss?') },
  { role: 'host', author: 'Maya', line: text('Is anybody still here?') },
] as const

/**
 * Icon holds the component itself, as a .ts file can't contain JSX. The page takes it out, draws
 * it as the tile's mark and spreads the other fields onto the tile, so a field added here becomes
 * a prop there.
 */
export const VALUE_CARDS = [
  {
    Icon: ShoppingBag,
    title: text('Sell on screen'),
    body: text('Checkout, auctions and contracts open on the stage, and your session goes on beside them.'),
  },
  {
    Icon: ShieldCheck,
    title: text('Private by design'),
    body: text('Waiting rooms, passcodes and personal links decide who gets in.'),
  },
  { Icon: Gift, title: text('Digital rewards'), body: text('Thank people for showing up and taking part.') },
]

/**
 * Chips are keyed by their label, so a label may occur only once within a group. The number of
 * groups shapes the layout: exactly four share one row on wide screens, and a fifth would bring
 * back three columns.
 */
export const ELEMENT_CATEGORIES = [
  {
    title: text('Sell'),
    body: text('Close live'),
    chips: [text('Checkout'), text('Product Showcase'), text('Auction'), text('Contract')],
  },
  {
    title: text('Promote'),
    body: text('Point to the next step'),
    chips: [
      text('CTA Banner'),
      text('Talking Point'),
      text('QR Code'),
      text('Web Overlay'),
      text('Timer'),
      text('Crypto Ticker'),
    ],
  },
  {
    title: text('Engage'),
    body: text('Keep the room with you'),
    chips: [text('Poll'), text('Spin Wheel'), text('Leaderboard'), text('Lead Capture')],
  },
  {
    title: text('Show'),
    body: text('Bring your material'),
    chips: [
      text('Presentation'),
      text('Video'),
      text('Image / File'),
      text('Audio'),
      text('Sound Effect'),
      text('Prompter'),
    ],
  },
]

/**
 * Six entries fill two rows of the three-column grid; a seventh would stand alone in a third row.
 */
export const AUDIENCES = [
  { title: text('Coaches'), body: text('Enroll clients while the insight is fresh.') },
  { title: text('Sales teams'), body: text('Get the contract signed during the demo.') },
  { title: text('Creators'), body: text('Launch a product to the people who are watching.') },
  { title: text('Shops'), body: text('Show it, answer questions, take the order.') },
  { title: text('Agencies'), body: text("Run launches under your clients' brands.") },
  { title: text('Fundraisers'), body: text('Hold an auction that everybody in the room can bid in.') },
]

/**
 * The order is the numbering: the page marks each tile with its index plus one, so 'Prepare' gets
 * 1 and 'Close live' gets 3.
 */
export const STEPS = [
  { title: text('Prepare'), body: text('Build your offers, polls and slides ahead of time.') },
  { title: text('Go Live'), body: text('Guests join from a link, in their browser.') },
  { title: text('Close live'), body: text('Put the offer on stage when the moment is right.') },
]

/**
 * The title holds the question and the body its answer, so the same tile can draw them. Some
 * answers repeat wording used elsewhere: the first is the line under the page's headline, the one
 * on installing is the body of the 'Go Live' step, and the one on access is the body of 'Private
 * by design'. A change to one of these has to be made in both places.
 */
export const QUESTIONS = [
  {
    title: text('What is Halvo Studio?'),
    body: text('One studio for meetings, webinars and live streams, with selling built in.'),
  },
  {
    title: text('Do guests need to install anything?'),
    body: text('Guests join from a link, in their browser.'),
  },
  {
    title: text('Can I stream to several platforms?'),
    body: text('Yes. Add your destinations once and go live on all of them.'),
  },
  {
    title: text('Who can get into my sessions?'),
    body: text('Waiting rooms, passcodes and personal links decide who gets in.'),
  },
  {
    title: text('What are digital rewards?'),
    body: text('Tokens that people earn for showing up and taking part.'),
  },
  {
    title: text('Where do I get help?'),
    body: text('Hosts can write to our support team from inside the studio. It answers by email.'),
  },
]

/** Pages of the marketing site. One with a setting of its own is at that address instead. */
export const FOOTER_LINKS = [
  { label: text('Privacy Policy'), path: '/privacy', address: LEGAL_LINKS.privacyPolicy },
  { label: text('Terms of Service'), path: '/terms', address: LEGAL_LINKS.termsOfService },
  { label: text('Disclaimers & Disclosures'), path: '/disclosures' },
  { label: text('Support'), path: '/support' },
]
