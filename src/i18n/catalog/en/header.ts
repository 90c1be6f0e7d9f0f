export const header = {
  help: 'Help',
};
