/** Stands where a page of the registry is still to come. */
export function PlaceholderPage({ name }: { name: string }) {
  return (
    <main className="mx-auto flex min-h-dvh max-w-[720px] flex-col justify-center px-6">
      <h1 className="text-2xl font-semibold tracking-tight">{name}</h1>
    </main>
  )
}
