import { isContractLinkOpen } from '@protocol/contracts/expiry'
import {
  CONTRACT_MAX_FIELDS,
  CONTRACT_MAX_PAGES,
  CONTRACT_MAX_ROLES,
  isMailboxAddress,
} from '@protocol/contracts/formats'
import { areDistinct } from '@protocol/contracts/readers'
import type { ContractObserver, ContractTemplate } from '@protocol/contracts/records'
import {
  ADDED_PAGE_ROLE_PREFIX,
  CONTRACT_MAX_BATCH,
  type SendPerson,
  type SendSetup,
} from '@protocol/contracts/sending'
import { text } from '@/lib/language/text'
import { assigneeOf } from '../../pickers/teamAssignments'

export const NO_CONTACT: ContractObserver = { name: '', email: '' }

/** What a send is judged by. */
export interface SendFacts {
  setup: SendSetup
  template: ContractTemplate
  hostUserId: string
}

export const isValidName = (name: string): boolean => name.trim() !== '' && name.length <= 200
export const isValidAddress = (email: string): boolean => isMailboxAddress(email.trim())
export const isValidPerson = ({ name, email }: ContractObserver): boolean =>
  isValidName(name) && isValidAddress(email)
export const isBegun = ({ name, email }: ContractObserver): boolean => (name + email).trim() !== ''
export const mailboxOf = ({ email }: Pick<ContractObserver, 'email'>): string => email.trim().toLowerCase()

export const isAmong = (
  people: readonly ContractObserver[],
  person: Pick<ContractObserver, 'email'>,
): boolean => people.some((other) => mailboxOf(other) === mailboxOf(person))

export const signerRolesOf = ({ recipients }: ContractTemplate) =>
  recipients.filter(({ kind }) => kind === 'signer')

/** The role of somebody who gets a signature page of their own. */
export const addedPageRoleOf = ({ id }: Pick<SendPerson, 'id'>): string => ADDED_PAGE_ROLE_PREFIX + id

/** Separate copies: the signer roles that one and the same person takes in all of them. */
export const otherRolesOf = ({ setup, template }: SendFacts) =>
  signerRolesOf(template).filter(({ roleId }) => roleId !== setup.roleId)

/** The members who sign on the host's side. */
const teamSignersOf = ({ setup, template }: SendFacts): string[] =>
  template.recipients.flatMap(
    (role) => (role.kind === 'team' && assigneeOf(role, setup.teamAssignments)) || [],
  )

/** The members who cannot take a team role: the host, and those who sign as signers. */
export const busyMembersOf = ({ setup, hostUserId }: SendFacts): string[] => [
  hostUserId,
  ...setup.people.flatMap(({ binding }) => (binding?.source === 'member' ? binding.userId : [])),
]

/** Whether everybody of a shared copy fits into one document. */
export function hasRoomForAll(facts: SendFacts): boolean {
  const {
    setup: { people },
    template,
  } = facts
  const addedPages = people.filter((person) => person.roleId === addedPageRoleOf(person)).length
  const hostSide =
    template.recipients.filter(({ kind }) => kind === 'host').length + teamSignersOf(facts).length
  return (
    people.length + hostSide <= CONTRACT_MAX_ROLES &&
    template.document.pages.length + addedPages <= CONTRACT_MAX_PAGES &&
    template.fields.length + 2 * addedPages <= CONTRACT_MAX_FIELDS
  )
}

/** A shared copy: the signer roles that nobody takes. The copy gets none of their fields. */
export function rolesLeftOut({ setup, template }: SendFacts) {
  const held = setup.people.map(({ roleId }) => roleId)
  return setup.copyType === 'shared'
    ? signerRolesOf(template).filter(({ roleId }) => !held.includes(roleId))
    : []
}

function areSharedRolesHeld(facts: SendFacts): boolean {
  const { people } = facts.setup
  const held = people.map(({ roleId }) => roleId)
  const offered = signerRolesOf(facts.template).map(({ roleId }) => roleId)
  const withoutRole = people.filter(({ roleId }) => !offered.includes(roleId))
  return (
    areDistinct(held) &&
    withoutRole.every((person) => person.roleId === addedPageRoleOf(person)) &&
    (withoutRole.length === 0 || offered.every((roleId) => held.includes(roleId))) &&
    hasRoomForAll(facts)
  )
}

/** Whether the signers and the host's team are complete, and nobody has two places. */
export function areSignersReady(facts: SendFacts): boolean {
  const { people, copyType, shared } = facts.setup
  const team = teamSignersOf(facts)
  const areRolesFilled =
    copyType === 'shared'
      ? areSharedRolesHeld(facts)
      : otherRolesOf(facts).every(({ roleId }) => isValidPerson(shared[roleId] ?? NO_CONTACT))
  return (
    people.length > 0 &&
    people.every(isValidPerson) &&
    areDistinct(people.map(mailboxOf)) &&
    areRolesFilled &&
    areDistinct(team) &&
    !busyMembersOf(facts).some((userId) => team.includes(userId))
  )
}

/** Which inputs of the email step are wrong. */
export const emailGapsOf = ({ subject, fromName, fromEmail, expiry, redirect, url }: SendSetup) => ({
  subject: !subject.trim(),
  fromName: !fromName.trim(),
  fromEmail: !isValidAddress(fromEmail),
  expiry: !isContractLinkOpen(expiry),
  url: redirect && !(url.startsWith('https://') && URL.canParse(url)),
})

export const isEmailReady = (setup: SendSetup): boolean => !Object.values(emailGapsOf(setup)).includes(true)

export const isReadyToSend = (facts: SendFacts): boolean =>
  facts.setup.roleId !== '' && areSignersReady(facts) && isEmailReady(facts.setup)

export type Candidate = Pick<SendPerson, 'name' | 'email' | 'binding'>

/** The people with every valid candidate who is not among them yet, each in the first free signer role. */
export function withPeople({ setup, template }: SendFacts, candidates: readonly Candidate[]): SendPerson[] {
  const people = setup.people.filter((person) => isBegun(person) || person.binding)
  for (const candidate of candidates) {
    if (!isValidPerson(candidate) || isAmong(people, candidate) || people.length >= CONTRACT_MAX_BATCH)
      continue
    const { name, email, binding } = candidate
    const id = crypto.randomUUID()
    const free = signerRolesOf(template).find(
      ({ roleId }) => !people.some((person) => person.roleId === roleId),
    )
    people.push({
      id,
      roleId: free?.roleId ?? addedPageRoleOf({ id }),
      name: name.trim(),
      email: email.trim(),
      ...(binding && { binding }),
    })
  }
  return people
}

/** A setup for another template, or another revision of it: the people keep their places, and take its roles in order. */
export function fittedTo(setup: SendSetup, template: ContractTemplate): SendSetup {
  const roles = signerRolesOf(template)
  return {
    ...setup,
    templateId: template.templateId ?? '',
    templateRevision: template.templateRevision ?? 0,
    roleId: roles[0]?.roleId ?? '',
    shared: {},
    teamAssignments: {},
    people: setup.people.map((person, index) => ({
      ...person,
      roleId: roles[index]?.roleId ?? addedPageRoleOf(person),
    })),
  }
}

/** The subject as the first signer will read it. */
export const previewSubject = ({ setup, template }: SendFacts, anonymous: string): string =>
  setup.subject.replace(/\{\{(contract_name|contractName|recipientName)\}\}/g, (_, name) =>
    name === 'recipientName' ? setup.people[0]?.name || anonymous : template.name,
  )

/** Who signs on the sender's side: the host, and the colleagues who were chosen. */
export const hostSideOf = ({ setup, template }: SendFacts) =>
  template.recipients.filter(
    (role) => role.kind === 'host' || (role.kind === 'team' && assigneeOf(role, setup.teamAssignments)),
  )

/** When the people of a shared copy sign, from 1. The host's side has places of its own between them. */
export function placeInOrder(facts: SendFacts, index: number): number {
  const { recipients } = facts.template
  const role = signerRolesOf(facts.template)
    .slice(0, index + 1)
    .at(-1)
  const before = recipients.slice(
    0,
    recipients.findIndex((one) => one === role),
  )
  return index + 1 + hostSideOf(facts).filter((one) => before.includes(one)).length
}

/** In which order people sign, for the translator. */
export function describeOrder({ setup, template: { recipients } }: SendFacts): string {
  const hostAt = recipients.findIndex(({ kind }) => kind === 'host')
  if (!setup.sequential) return text('All recipients can sign at the same time.')
  if (hostAt === 0) return text('You sign first.')
  return hostAt > recipients.findIndex(({ roleId }) => roleId === setup.roleId)
    ? text('You sign after them.')
    : text('Each recipient signs after the previous recipient.')
}
