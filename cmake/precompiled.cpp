// A precompiled header needs one source that belongs to it.
