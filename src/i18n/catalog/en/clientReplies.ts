export const clientReplies = {
  empty: 'No new replies',
  loadFailed: "Couldn't load replies. Pull down to try again.",
  title: 'Client replies',
  unknownClient: 'A client',
};
