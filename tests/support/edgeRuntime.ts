// What the hosted service adds to Deno. Here the process keeps running anyway.
Object.assign(globalThis, { EdgeRuntime: { waitUntil() {} } });
