export default { SHORT: 0, LONG: 1, show() {} };
