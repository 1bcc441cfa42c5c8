interface NamedRecord {
  id?: string
  _id?: string
  name?: string
}

/** An element or folder record, whose fields may stand in its `data`. */
type ElementLikeRecord = (NamedRecord & { data?: NamedRecord | null }) | null | undefined

export function getRecordId(record: ElementLikeRecord): string {
  return record?.id || record?._id || record?.data?.id || record?.data?._id || ''
}

export function getRecordName(record: ElementLikeRecord): string {
  return record?.name || record?.data?.name || ''
}

/** A folder's name in a list, after its room where another folder has the same name. */
export const getFolderLabel = (
  folder: (ElementLikeRecord & { room_name?: string }) | null | undefined,
): string => [folder?.room_name, getRecordName(folder).trim()].filter(Boolean).join(' · ')
