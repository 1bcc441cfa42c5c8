/** The page behind every address that nothing else answers. */
export const PageNotFound = () => <main>404</main>
