/** The fields of a form that differ from what it was opened with. Values are compared with `===`. */
export function changedFields<Values extends object>(
  values: Partial<Values>,
  opened: Partial<Values>,
): Partial<Values> {
  const entries = Object.entries(values).filter(([field, value]) => value !== opened[field as keyof Values])
  return Object.fromEntries(entries) as Partial<Values>
}
