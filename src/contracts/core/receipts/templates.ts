/*
 * Reads contract templates down to a fixed set of members, and page sizes with full checks. The
 * page check also serves alone, through `validatePageGeometry`, and inside the template reader.
 */
import { CONTRACT_MAX_FIELDS, CONTRACT_MAX_PAGES, CONTRACT_MAX_ROLES } from '@protocol/contracts/formats'
import {
  absentAs,
  anyText,
  finiteNumber,
  list,
  passedOn,
  shape,
  suchThat,
  table,
} from '@protocol/contracts/readers'
import type { ContractPageSize, ContractTemplate } from '@protocol/contracts/records'
import { readArgument } from '../client/errors'

/**
 * Refuses zero and negative lengths, so later code can divide by a page's size.
 */
const length = suchThat(finiteNumber, (points) => points > 0)

/** The sizes of a document's pages. */
export const pageGeometry = list(shape({ width: length, height: length }), {
  least: 1,
  most: CONTRACT_MAX_PAGES,
})

/** The pages with their sizes only, or "invalid_page_geometry". */
export const validatePageGeometry = (pages: unknown): ContractPageSize[] =>
  readArgument(pageGeometry, pages, 'invalid_page_geometry')

/**
 * Makes a shape's members from names: `members('x', 'y')` gives `x` and `y` a reader each that
 * hands the value on.
 */
const members = (...names: string[]) => Object.fromEntries(names.map((name) => [name, passedOn()]))

/**
 * Page sizes are judged here, and recipients and fields are limited in number. A missing
 * `fieldMetadata` becomes an empty object. A new template member has to be named here to be part
 * of the result's shape.
 */
const templateMembers = shape({
  ...members(
    'name',
    'isTemplate',
    'folderId',
    'templateId',
    'templateRevision',
    'expiresAt',
    'expiresInDays',
  ),
  document: shape({ ...members('storageKey', 'sha256'), pages: validatePageGeometry }),
  recipients: list(
    shape(members('roleId', 'identityKey', 'name', 'email', 'kind', 'color', 'memberUserId')),
    {
      most: CONTRACT_MAX_ROLES,
    },
  ),
  fields: list(
    shape(members('id', 'type', 'roleId', 'required', 'page', 'x', 'y', 'width', 'height', 'label')),
    { most: CONTRACT_MAX_FIELDS },
  ),
  fieldMetadata: absentAs(
    {},
    table(anyText(), shape(members('placeholder', 'hostDetail')), CONTRACT_MAX_FIELDS),
  ),
  settings: shape(members('sequential', 'allowProposals', 'signatureMethod', 'displaySize', 'consentText')),
})

/** A template with the members that travel, or "invalid_template". The editor and the server judge their values. */
export const whitelistContractTemplate = (template: unknown) =>
  readArgument(templateMembers, template, 'invalid_template') as unknown as ContractTemplate
