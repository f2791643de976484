namespace kavel {}
