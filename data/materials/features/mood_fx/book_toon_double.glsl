// The same for a single sheet, seen from both sides.
like features/mood_fx/book_toon_single
draw both_faces
