/** The app's `push` texts by language. A copy, as functions are deployed without the app; a test compares them. */
export const TEXTS: Record<string, Partial<Record<string, string>>> = {
  en: {
    jobLine: '{client} — {service} on {date}',
    jobRemovedTitle: 'Job removed from your run',
    newJobTitle: 'New job added',
  },
  es: {
    jobLine: '{client} — {service}, {date}',
    jobRemovedTitle: 'Se quitó un trabajo de tu ruta',
    newJobTitle: 'Nuevo trabajo',
  },
};
