/** For `faults`: the first part of a list that is too long for one answer. The app then reads it anew in parts. */
export const longList = {
  status: 200,
  body: Array(10).fill({}),
  headers: { 'content-range': '0-9/11' },
};
