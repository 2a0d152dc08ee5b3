// Node has four threads for files, and a call to a dead drive holds one for ever. The number counts only until the first
// of them is used, so this comes before everything else.
process.env.UV_THREADPOOL_SIZE ??= '8';
