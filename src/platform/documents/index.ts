/** Whether this build can ask for a file of the phone: none carries a document picker yet. */
export const canPickDocuments = (): boolean => false;
