package mossglade.app;

import android.content.ContentResolver;
import android.content.ContentValues;
import android.net.Uri;
import android.provider.MediaStore.Images.Media;
import java.io.IOException;
import java.io.OutputStream;
import java.net.URLConnection;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.Paths;
import org.libsdl.app.SDLActivity;

// Puts pictures of the room into the phone's album, which needs no permission.
public final class MossgladeAlbum {
    public static String saveToAlbum(String file) {
        Path path = Paths.get(file);
        ContentResolver phone = SDLActivity.getContext().getContentResolver();
        ContentValues facts = new ContentValues();
        facts.put(Media.DISPLAY_NAME, "mossglade_" + path.getFileName());
        facts.put(Media.MIME_TYPE, URLConnection.guessContentTypeFromName(file));
        facts.put(Media.RELATIVE_PATH, "Pictures/Mossglade");
        Uri place = null;
        try {
            place = phone.insert(Media.EXTERNAL_CONTENT_URI, facts);
            try (OutputStream to = phone.openOutputStream(place)) {
                Files.copy(path, to);
            }
            return "saved";
        } catch (IOException | RuntimeException failure) {
            if (place != null)
                phone.delete(place, null, null);  // no half picture stays
            return "error";
        }
    }
}
