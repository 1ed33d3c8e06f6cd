/**
 * Posts an empty message every 50 ms, twenty a second.
 */
const METER_MS = 50;
setInterval(() => postMessage(null), METER_MS);
