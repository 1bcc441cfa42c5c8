/*
 * Checks what a signing page receives about one copy, either for a recipient with a link or for a
 * host who signs. Both readers are made for a copy id and refuse an answer about another copy.
 * After the single members, `isSound` compares the reader's role, the fields and the pages with
 * each other. The host's view is stricter: role and field ids may not repeat, each field must
 * belong to a listed recipient, and the host needs at least one required signature field.
 */
import {
  CONTRACT_AMENDMENTS_MAX_LENGTH,
  CONTRACT_MAX_FIELDS,
  CONTRACT_MAX_ROLES,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  type ArtifactStatus,
  CONTRACT_FIELD_KINDS,
  type ContractCopyStatus,
  type ContractFieldType,
  type ContractFieldValue,
  type ContractHostSignView,
  type ContractRecipientView,
  type ContractRoleKind,
  type ContractSignatureRecord,
  FINAL_COPY_EMAIL_STATUSES,
  LISTED_COPY_STATUSES,
  SIGNATURE_FONTS,
  SIGNATURE_METHODS,
  type SignatureImageReceipt,
} from '@protocol/contracts/records'
import { isRecord } from '@protocol/fields'
import { pageGeometry, validatePageGeometry } from './templates'

const png = read.exactly('image/png')
const drawnMark = read.shape({ method: read.exactly('drawn'), sha256: read.digest, mimeType: png })
const typedMark = read.shape({
  method: read.exactly('typed'),
  text: read.filledText(200),
  font: read.choice(SIGNATURE_FONTS),
})

/**
 * Objects are signature marks, and other values, such as text or a tick, go through as they are.
 * Only `drawn` is asked for, because `typedMark` itself demands the method `typed`: an object with
 * an unknown or missing method fails there.
 */
function fieldValue(value: unknown): ContractFieldValue {
  // The cast only satisfies the compiler; nothing about the value has been tested at this point.
  if (!isRecord(value)) return value as ContractFieldValue
  return value.method === 'drawn' ? drawnMark(value) : typedMark(value)
}

/**
 * Gives a member its type without judging the value, so code that needs real text has to check for
 * itself.
 */
const optionalText = read.passedOn<string | undefined>()

/**
 * Each record holds one role's values by key, with no more entries than a contract may have
 * fields. `hostSignView` turns a missing list into an empty one; `recipientView` uses this reader
 * as it is.
 */
const signatureRecords: read.Reader<ContractSignatureRecord[]> = read.list(
  read.shape({
    roleId: read.filledText(),
    legalName: optionalText,
    signerEmail: optionalText,
    signedAt: optionalText,
    values: read.table(read.filledText(200), fieldValue, CONTRACT_MAX_FIELDS),
  }),
  { most: CONTRACT_MAX_ROLES },
)

export const signatureImageReceipt: read.Reader<SignatureImageReceipt> = read.shape({
  storageKey: read.filledText(512),
  sha256: read.digest,
  mimeType: png,
})

/**
 * Place and size are fractions of the page, and `page` counts from 0. The limits are left to
 * `isSound`, since they need several members at once: x 0.75 with width 0.25 ends at 1 and fits,
 * while width 0.5 ends at 1.25 and is refused. On a document of two pages, `page` may be 0 or 1.
 */
const FIELD_PLACE = {
  required: read.flag,
  page: read.wholeNumber(0),
  x: read.finiteNumber,
  y: read.finiteNumber,
  width: read.finiteNumber,
  height: read.finiteNumber,
  placeholder: read.optional(read.anyText(200)),
}

/**
 * The members that both views read alike. `id` is absent because each view ties it to the copy
 * that was asked for.
 */
const VIEW = {
  revision: read.revisionNumber,
  name: read.anyText(500),
  sequential: read.flag,
  signatureMethod: read.choice(SIGNATURE_METHODS),
  expiresAt: read.expiry,
  consentText: read.optional(read.anyText(1000)),
}

const roleKind = read.passedOn<ContractRoleKind | undefined>()
/**
 * At least one, as the reader of a view must be found among its recipients.
 */
const ROLE_COUNT = { least: 1, most: CONTRACT_MAX_ROLES }

type AnyView = ContractRecipientView | ContractHostSignView

/**
 * `isSound` asks this for the reader's own role, and `hostSignView` also asks it for the role of
 * each field.
 */
const hasRole = ({ recipients }: AnyView, roleId: string) => recipients.some((one) => one.roleId === roleId)

/** The reader's role is among the recipients, and every field lies on a page. */
const isSound = (view: AnyView) =>
  hasRole(view, view.recipientRoleId) &&
  view.fields.every(
    ({ type, placeholder, page, x, y, width, height }) =>
      (type === 'text' || placeholder === undefined) &&
      page < view.document.pages.length &&
      Math.min(x, y) >= 0 &&
      Math.min(width, height) > 0 &&
      Math.max(x + width, y + height) <= 1,
  )

/** What a signer's link shows of the copy that was asked for. */
export const recipientView = (copyId: string) =>
  read.suchThat<ContractRecipientView>(
    read.shape({
      ...VIEW,
      id: read.exactly(copyId),
      document: read.shape({ sha256: read.digest, pages: pageGeometry }),
      hasLostSigner: read.optional(read.flag),
      allowProposals: read.flag,
      status: read.anyText() as read.Reader<ContractCopyStatus>,
      amendments: read.anyText(),
      recipientRoleId: read.filledText(200),
      recipients: read.list(
        read.shape({
          roleId: read.filledText(200),
          name: read.filledText(100),
          email: optionalText,
          roleKind,
        }),
        ROLE_COUNT,
      ),
      fields: read.list(
        read.shape({
          id: read.filledText(200),
          type: read.anyText() as read.Reader<ContractFieldType>,
          roleId: read.anyText(),
          label: optionalText,
          ...FIELD_PLACE,
        }),
        { most: CONTRACT_MAX_FIELDS },
      ),
      signatures: signatureRecords,
      artifact: read.optional(
        read.shape({
          status: read.anyText() as read.Reader<ArtifactStatus>,
          revision: read.passedOn<number | undefined>(),
          sha256: optionalText,
        }),
      ),
      redirect: read.optional(read.shape({ url: read.anyText(), target: read.choice(['same', 'new']) })),
      finalCopyEmail: read.optional(read.shape({ status: read.choice(FINAL_COPY_EMAIL_STATUSES) })),
    }),
    isSound,
  )

/** What a signing host sees of the copy that was asked for. */
export const hostSignView = (copyId: string) =>
  read.suchThat<ContractHostSignView>(
    read.shape({
      ...VIEW,
      id: read.exactly(copyId),
      canSign: read.flag,
      reason: optionalText,
      amendments: read.anyText(CONTRACT_AMENDMENTS_MAX_LENGTH),
      document: read.shape({ sha256: read.digest, pages: validatePageGeometry }),
      recipientRoleId: read.roleId,
      status: read.choice(LISTED_COPY_STATUSES),
      recipients: read.list(read.shape({ roleId: read.roleId, name: read.anyText(200), roleKind }), {
        ...ROLE_COUNT,
        unique: 'roleId',
      }),
      fields: read.list(
        read.shape({
          id: read.roleId,
          type: read.choice(CONTRACT_FIELD_KINDS),
          roleId: read.roleId,
          label: read.optional(read.anyText(200)),
          ...FIELD_PLACE,
        }),
        { least: 1, most: CONTRACT_MAX_FIELDS, unique: 'id' },
      ),
      signatures: read.absentAs([], signatureRecords),
    }),
    (view) =>
      isSound(view) &&
      view.fields.every(({ roleId }) => hasRole(view, roleId)) &&
      view.fields.some(
        ({ type, required, roleId }) => type === 'signature' && required && roleId === view.recipientRoleId,
      ),
  )
