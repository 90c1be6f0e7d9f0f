export const upNext = {
  channelName: 'Up next',
  fallbackBody: 'Your next job',
  privateBody: 'Open Tavrel to see your next stop',
  title: 'Up next',
};
