/*
 * Holds two tables from the protocol's ticket values to labels passed through `text`.
 */
import type { TicketCategory, TicketStatus } from '@protocol/support'
import { text } from '../language/text'

/** What the agency portal calls the kinds and states of tickets. */
export const AGENCY_TICKET_CATEGORIES: Readonly<Record<TicketCategory, string>> = {
  technical: text('Technical Issue'),
  billing: text('Billing Question'),
  account: text('Account Management'),
  feature: text('Feature Request'),
  other: text('Other'),
}

/**
 * Keyed by the protocol's own type: a status added there fails to compile until it has a label
 * here.
 */
export const AGENCY_TICKET_STATUSES: Readonly<Record<TicketStatus, string>> = {
  open: text('Open'),
  in_progress: text('In Progress'),
  resolved: text('Resolved'),
  closed: text('Closed'),
}
