/** This version has no Vorel, and leaves banks that lie in the library where they are. */
export function migrateLegacyVorelBanksAtStartup(): void {}
