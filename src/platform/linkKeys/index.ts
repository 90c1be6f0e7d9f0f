// Only browsers need this.
export {};
