/** For `faults`: the answer that begins a list of thousands, which the app then reads anew in parts. */
export const longList = {
  status: 200,
  body: Array(10).fill({}),
  headers: { 'content-range': '0-9/11' },
};
