export const bulkEmail = {
  title: 'Bulk Email',
};
